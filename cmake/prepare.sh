# Sourced by ./run and ./check: installs missing packages, configures a build folder and builds in it.

say() { printf '%s\n' "$*"; }

install_missing_packages() {
    local wanted missing=() package
    wanted=$(sed -e 's/#.*//' -e 's/[[:space:]].*//' -e '/^$/d' packages.txt)
    for package in $wanted; do
        [ "$(dpkg-query -W -f '${db:Status-Status}' "$package" 2>/dev/null)" = installed ] || missing+=("$package")
    done
    [ ${#missing[@]} -eq 0 ] && return

    local as_root=()
    if [ "$(id -u)" -ne 0 ]; then
        if ! sudo -n true 2>/dev/null; then
            say "These packages are missing and there are no rights to install them: ${missing[*]}"
            say "Install them with: sudo apt-get install --no-install-recommends ${missing[*]}"
            exit 1
        fi
        as_root=(sudo -n)
    fi
    say "Installing ${#missing[@]} missing packages"
    local log; log=$(mktemp)
    if ! { "${as_root[@]}" apt-get update -q &&
           "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive \
               apt-get install -q -y --no-install-recommends "${missing[@]}"; } >"$log" 2>&1 </dev/null; then
        tail -n 20 "$log"
        say "The packages could not be installed."
        exit 1
    fi
    rm -f "$log"
}

# configure PRESET FOLDER: only when it never succeeded; afterwards the build itself notices changes.
configure() {
    [ -f "$2/build.ninja" ] && return
    local strict=()
    [ -n "${CI:-}" ] && strict=(-DCMAKE_COMPILE_WARNING_AS_ERROR=ON)
    mkdir -p "$2"
    if ! cmake --preset "$1" -B "$2" "${strict[@]}" >"$2/configure.log" 2>&1; then
        cat "$2/configure.log"
        rm -f "$2/build.ninja"
        say "The build could not be configured."
        exit 1
    fi
}

# build FOLDER TARGET...: says nothing unless it fails
build() {
    local folder=$1; shift
    ninja -C "$folder" "$@" >"$folder/build.log" 2>&1 && return
    grep -v '^\[' "$folder/build.log" | head -n 100 || true
    say "The build failed."
    return 1
}
