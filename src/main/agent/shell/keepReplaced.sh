#!/bin/sh
# Stands in for `mv` and `cp`: copies the files that the system's program of the same name is about to replace to a new
# folder in DOLVA_REPLACED, then runs that program.

program=${0##*/}
# The system's program is in one of the folders after this one.
PATH=${PATH##*"${0%/*}:"}

refuse() {
  printf '%s\n' "$program stopped: $1" >&2
  exit 1
}

# Copies what the first path would replace at the second path. The third path says where in the folder the copy belongs.
keep() {
  # `mv` never replaces files inside a folder.
  if [ "$program" = cp ] && [ -d "$1" ] && [ -d "$2" ]; then
    # Links to folders may lead in circles.
    [ -h "$1" ] && [ -h "$2" ] && return
    for entry in "$1"/* "$1"/.[!.]* "$1"/..?*; do
      keep "$entry" "$2/${entry##*/}" "$3/${entry##*/}"
    done
  elif [ -f "$2" ] && { [ -e "$1" ] || [ -h "$1" ]; }; then
    [ -f "$1" ] && cmp -s "$1" "$2" && return
    [ "$folder" ] || { mkdir -p "$DOLVA_REPLACED" && folder=$(mktemp -d "$DOLVA_REPLACED/XXXXXX"); }
    copies=$folder/${3%/*}
    { [ "$folder" ] && mkdir -p "$copies" && command cp -pf "$2" "$copies"; } ||
      refuse "no copy of $2 could be kept."
  fi
}

options='' only_paths=''
for argument do
  shift
  case $only_paths$argument in
    --) only_paths=yes ;;
    -[tTS]* | -[!-]*[tTS]* | --t* | --no-t* | --pa* | --su*)
      refuse "write it without $argument, as $program SOURCE... TARGET." ;;
    -?*) options="$options $argument" ;;
    *)
      # Other programs would take names such as "-x" for options.
      case $argument in /* | '') ;; *) argument=./$argument ;; esac
      set -- "$@" "$argument"
      ;;
  esac
done
for target do :; done
[ $# -eq 2 ] || { [ $# -gt 2 ] && [ -d "$target" ]; } || exec "$program" $options -- "$@"

# One source after another, because two of them may get the same name.
status=0
while [ $# -gt 1 ]; do
  folder=''
  # A call of `basename` for each source would double the time.
  name=${1%"${1##*[!/]}"}
  name=${name##*/}
  [ "$name" = .. ] && name=.
  to=$target
  [ -d "$target" ] && to=$target/$name
  keep "$1" "$to" "./$name"
  # On macOS, such a path stands for the content of the folder.
  case $1 in */) keep "$1" "$target" ./. ;; esac
  command "$program" $options "$1" "$target" || status=$?
  shift
done
exit "$status"
