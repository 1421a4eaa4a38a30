# Reads scripts/layers.txt, then lines of the form  file:line:#include "header"  and prints those that break it.
function folderOf(path,    folder, best) {
    for (folder in rank)
        if (index(path, folder "/") == 1 && length(folder) > length(best))
            best = folder
    return best
}

function complain(why) {
    print field[1] ":" field[2] ": " header " " why
    failed = 1
}

FNR == NR {
    if ($1 == "private") {
        for (i = 2; i <= NF; i++)
            friends[$2] = friends[$2] " " $i " "
    } else if ($1 == "hidden") {
        hidden[$3] = $2 "/"
    } else if (NF && $1 !~ /^#/) {
        for (i = 1; i <= NF; i++)
            if ($i != "|") {
                rank[$i] = FNR
                apart[$i] = /\|/
            }
    }
    next
}

{
    split($0, field, ":")
    split($0, quoted, "\"")
    header = quoted[2] ~ /^Common\// ? "rtc/inc/" quoted[2] : quoted[2]
    from = folderOf(field[1])
    to = folderOf(header)
    if (from == "" || to == "")
        complain("joins a folder that is in no layer")
    else if (rank[to] > rank[from])
        complain("lies in a higher layer")
    else if (rank[to] == rank[from] && apart[to] && to != from)
        complain("belongs to a neighbour")
    else if (from in hidden && index(header, hidden[from]) == 1)
        complain("is hidden from " from)
    else if (to in friends && !index(friends[to], " " from " "))
        complain("is private to its layer")
}

END { exit failed }
