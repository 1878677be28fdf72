import { beforeAnd } from '#turn/others/data-in-texts'
import { areAllIn, tellingIn } from '#turn/others/of-own-words'
import { folded } from '#wishes/said'

/**
 * Whether these are all the things that a sentence or a list names: “You need leeks, potatoes and cream”. Of “Bring 8 euros, a torch and boots”, somebody has
 * to see that the boots are missing.
 */
export function isWholeRow(things: readonly string[], told: string): boolean {
  if (things.length < 2 || things.some((thing) => tellingIn(thing).length === 0)) return false
  return told.split(eachRow).some((row) => {
    const parts = row.split(eachPart).filter((part) => /\p{L}/u.test(part))
    const named = parts.map((part) => things.findIndex((thing) => areAllIn(tellingIn(thing), part)))
    const from = named.findIndex((at) => at >= 0)
    const rest = named.slice(from)
    const isAll = from >= 0 && things.every((_, at) => rest.includes(at)) && !rest.includes(-1)
    return isAll && (from === 0 || isLedIn(parts[from]!, things[named[from]!]!))
  })
}

/** “For the soup, one needs leeks” begins with the leeks, and “a torch” goes on with something. */
function isLedIn(part: string, thing: string): boolean {
  const start = folded(part).indexOf(tellingIn(thing)[0]!.slice(0, 5))
  return part.slice(0, start).trim().split(/\s+/).length > 1
}

const eachRow = /(?<=[.!?。！？])\s+|:\s+|\n{2,}/
const eachPart = new RegExp(`[,;，、\\n]+|${beforeAnd.source}`, 'u')
