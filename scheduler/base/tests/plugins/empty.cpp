// A library without plug-in functions of its own, linked with a plug-in that has them.
