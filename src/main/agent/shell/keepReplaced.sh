#!/bin/sh
# Stands in for `mv` and `cp`: runs the system's program of the same name, but first copies the files that the
# program is about to replace to the folder DOLVA_REPLACED. Paths may contain any character, also line breaks.

program=${0##*/}
own=${0%/*}

# Removes this folder from PATH, so that the name stands for the system's program. `command -p` would find none on
# systems that keep their programs in unusual folders.
PATH=:$PATH:
while case $PATH in *":$own:"*) ;; *) false ;; esac; do
  PATH=${PATH%%":$own:"*}:${PATH#*":$own:"}
done
PATH=${PATH#:}
PATH=${PATH%:}

[ "${DOLVA_REPLACED-}" ] || exec "$program" "$@"

# The environment may contain variables of the same names.
target='' exact='' parents='' option='' only_paths='' failed=''
sources=0 kept=0
line_break='
'

# Reads the next argument. Returns whether it is a path, not an option or the value of one.
is_path() {
  if [ "$option" ]; then
    [ "$option" = t ] && target=$1
    option=''
    return 1
  fi
  [ "$only_paths" ] && return 0
  case $1 in
    --) only_paths=yes ;;
    --target-directory) option=t ;;
    --target-directory=*) target=${1#*=} ;;
    --suffix) option=S ;;
    --no-target-directory) exact=yes ;;
    --parents) parents=yes ;;
    --*) ;;
    -?*)
      flags=${1%%[tS]*}
      case $flags in *T*) exact=yes ;; esac
      # The value of an option follows its letter or is the next argument.
      case ${1#"$flags"} in
        t | S) option=${1#"$flags"} ;;
        t*) target=${1#"$flags"t} ;;
      esac
      ;;
    *) return 0 ;;
  esac
  return 1
}

# Calls a function with each file or folder that is to be moved or copied.
for_each_source() {
  action=$1
  shift
  option='' only_paths='' number=0
  for argument do
    is_path "$argument" || continue
    number=$((number + 1))
    [ "$number" -gt "$sources" ] || "$action" "$argument"
  done
}

# Prints a path in one line.
print_path() {
  line=$1
  while case $line in *"$line_break"*) ;; *) false ;; esac; do
    line="${line%%"$line_break"*}?${line#*"$line_break"}"
  done
  printf '%s\n' "$line"
}

# Prints the names that several sources have in common. The last source would replace the others.
print_equal_names() {
  # If the disk ignores case, this script is also found as MV.
  ignores_case=0
  [ -e "$own/MV" ] && ignores_case=1
  for_each_source print_path "$@" | LC_ALL=C awk -v ignores_case="$ignores_case" '
    {
      name = $0
      sub(/\/+$/, "", name)
      sub(/.*\//, "", name)
      if (name == "." || name == "..") next
      key = ignores_case ? tolower(name) : name
      if (key in paths && paths[key] != $0 && !(key in found)) {
        found[key] = 1
        if (++count <= 20) print "  " name
      }
      paths[key] = $0
    }
    END { if (count > 20) print "  and " count - 20 " more" }'
}

# Creates an empty file in a folder for the copy of $to, and sets `copy` to its path. Adds a number if the name is
# taken.
reserve_copy() {
  name=${to##*/}
  case $name in
    ?*.*) extension=.${name##*.} ;;
    *) extension='' ;;
  esac
  stem=${name%"$extension"}
  copy=$1/$name
  copy_number=1
  # With this option, the shell refuses to write to an existing file. Other commands may be doing the same now.
  set -C
  until { true >"$copy"; } 2>/dev/null; do
    if ! [ -e "$copy" ]; then
      [ "$stem" ] || break
      # The name may be too long with a number.
      stem=''
    fi
    copy_number=$((copy_number + 1))
    copy="$1/$stem ($copy_number)$extension"
  done
  set +C
}

# Copies the files that a source is about to replace, if there are any.
keep() {
  destination=$target
  if [ "$into_folder" ]; then
    name=${1%"${1##*[!/]}"}
    [ "$parents" ] || name=${name##*/}
    [ "$name" = . ] || destination=${target%/}/$name
  fi
  keep_at "$1" "$destination" "$DOLVA_REPLACED"
  # On macOS, `cp -R folder/ target` copies the contents of the folder instead of the folder.
  case $1 in */) [ "$destination" = "$target" ] || keep_at "$1" "$target" "$DOLVA_REPLACED" ;; esac
}

# Copies what the first path is about to replace at the second one. The third path is the folder for the copies.
keep_at() {
  [ "$failed" ] && return
  # `mv` never replaces files inside a folder.
  if [ "$program" = cp ] && [ -d "$1" ] && [ -d "$2" ]; then
    name=${2##*/}
    case $name in . | ..) name='' ;; esac
    set -- "$1" "${2%/}" "$3${name:+/$name}"
    for entry in "$1"/* "$1"/.[!.]* "$1"/..?*; do
      name=${entry##*/}
      # Most files are usually the same.
      [ -f "$entry" ] && [ -f "$2/$name" ] && cmp -s -- "$entry" "$2/$name" && continue
      # Links to folders may lead in circles.
      [ -d "$entry" ] && [ -h "$entry" ] && [ -h "$2/$name" ] || keep_at "$entry" "$2/$name" "$3"
    done
    return
  fi
  to=$2
  # Other programs would take such a path for an option.
  case $to in -*) to=./$to ;; esac
  [ -f "$to" ] && [ -s "$to" ] || return
  # A link may exist although its target doesn't.
  [ -e "$1" ] || [ -h "$1" ] || return
  [ "$1" -ef "$to" ] && return
  # `mv` only replaces the link itself.
  [ "$program" = mv ] && [ -h "$to" ] && return
  # Other users may not be allowed to read the file.
  [ -d "$3" ] || (umask 077 && mkdir -p "$3")
  reserve_copy "$3"
  # A hard link takes neither time nor space, but `cp` would change the content of both files.
  if { [ "$program" = mv ] && ln -f "$to" "$copy" 2>/dev/null; } || cp -p "$to" "$copy"; then
    kept=$((kept + 1))
    eval "to_$kept=\$to copy_$kept=\$copy"
  else
    rm -f "$copy"
    failed=$to
  fi
}

# Waits until no other `mv` or `cp` of this command is running. If two of them gave their files the same name at the
# same time, neither would notice it, and one file would be lost.
take_turn() {
  turn=$own/${DOLVA_REPLACED##*/}.turn
  last_holder=''
  attempts=0
  # With this option, the shell refuses to write to an existing file.
  set -C
  until { echo "$$" >"$turn"; } 2>/dev/null; do
    holder=''
    { read -r holder <"$turn"; } 2>/dev/null
    if kill -0 "$holder" 2>/dev/null; then
      attempts=0
    else
      # The turn passes to another process now, or its holder was killed.
      [ "$holder" ] && [ "$holder" = "$last_holder" ] && rm -f "$turn"
      # Without a running holder, the file can't be written, for example because the disk is full.
      attempts=$((attempts + 1))
      [ "$attempts" -lt 20 ] || break
    fi
    last_holder=$holder
    sleep 0.01
  done
  set +C
}

# Reports the replaced files, and deletes the copies of files that were not replaced after all.
report() {
  replaced=0
  number=0
  while [ "$number" -lt "$kept" ]; do
    number=$((number + 1))
    eval "to=\$to_$number copy=\$copy_$number"
    if [ "$to" -ef "$copy" ] || cmp -s "$to" "$copy"; then
      rm -f "$copy"
      continue
    fi
    replaced=$((replaced + 1))
    [ "$replaced" -gt 20 ] ||
      printf '%s\n' "$program replaced $to. The former file is kept for 30 days: $copy"
  done
  [ "$replaced" -le 20 ] ||
    printf '%s\n' "$program replaced $((replaced - 20)) more files. All former files are in $DOLVA_REPLACED"
}

for argument do
  is_path "$argument" || continue
  sources=$((sources + 1))
  last=$argument
done
if [ -z "$target" ] && [ "$sources" -gt 0 ]; then
  target=$last
  sources=$((sources - 1))
fi
into_folder=''
[ -d "$target" ] && [ -z "$exact" ] && into_folder=yes

if [ "$into_folder" ] && [ "$sources" -gt 1 ] && [ -z "$parents" ]; then
  names=$(print_equal_names "$@")
  if [ "$names" ]; then
    printf '%s\n' "$program did nothing, because several files would get the same name:" "$names" >&2
    exit 1
  fi
fi

take_turn
for_each_source keep "$@"
if [ "$failed" ]; then
  printf '%s\n' "$program did nothing, because it would replace $failed, of which no copy could be kept." >&2
  status=1
else
  "$program" "$@"
  status=$?
fi
report >&2
rm -f "$turn"
exit "$status"
