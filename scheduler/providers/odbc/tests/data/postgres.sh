#!/bin/sh
# postgres.sh start FOLDER PORT | stop FOLDER: a database server of the tests' own, reached through a socket in FOLDER.
set -e
bin=$(ls -d /usr/lib/postgresql/*/bin | tail -n 1)
as_owner() { if [ "$(id -u)" = 0 ]; then runuser -u postgres -- "$@"; else "$@"; fi; }
cd /
case $1 in
start)
    mkdir -p "$2"
    # The driver leaves a log of every process in the system's temporary folder, unless these settings are used.
    sed 's/^CommLog *=.*/CommLog=0/' "$(odbcinst -j | sed -n 's/^DRIVERS\.*: //p')" >"$2/odbcinst.ini"
    [ "$(id -u)" != 0 ] || chown postgres "$2"
    as_owner "$bin/initdb" -D "$2/data" -U tester -A trust -E UTF8 --locale=C >/dev/null
    as_owner "$bin/pg_ctl" -D "$2/data" -w -l "$2/log" -o "-k $2 -p $3 -c listen_addresses='' -c fsync=off" start >/dev/null
    ;;
stop) as_owner "$bin/pg_ctl" -D "$2/data" -m immediate -w stop >/dev/null ;;
esac
