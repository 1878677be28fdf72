/**
 * One text of two that have both been changed since they were the same: what either side has added is in it, and what
 * either has taken out is not. `wasThere` knows the lines of the former text; without it nothing counts as taken out.
 */
export function joinLines(mine: string, theirs: string, wasThere: (line: string) => boolean): string {
  const own = mine.split('\n')
  const others = theirs.split('\n')
  const joined = own.filter((line) => others.includes(line) || !wasThere(line))
  let place = 0
  for (const line of others) {
    const found = joined.indexOf(line)
    if (found >= 0) place = found + 1
    else if (!own.includes(line) && !wasThere(line)) joined.splice(place++, 0, line)
  }
  return joined.join('\n')
}
