import { listed } from '#rules/phrases'
import { textOf } from '#rules/text'
import { remembered } from '#rules/worked-out-once'

/**
 * How many edits lie between two texts, a swap of two neighbours being one. Any answer above the bound only says that
 * they are further apart than that.
 */
export function dlDist100(one: string | null | undefined, other: string | null | undefined, bound: number): number {
  const a = textOf(one)
  const b = textOf(other)
  if (a === b) return 0
  if (Math.abs(a.length - b.length) > bound) return bound + 1
  let before: number[] = []
  let above = Array.from({ length: b.length + 1 }, (_, column) => column)
  for (let row = 1; row <= a.length; row += 1) {
    const cells = [row]
    for (let column = 1; column <= b.length; column += 1) {
      const isSame = a[row - 1] === b[column - 1]
      let least = Math.min(above[column]! + 1, cells[column - 1]! + 1, above[column - 1]! + (isSame ? 0 : 1))
      const isSwap = row > 1 && column > 1 && a[row - 1] === b[column - 2] && a[row - 2] === b[column - 1]
      if (isSwap) least = Math.min(least, before[column - 2]! + 1)
      cells.push(least)
    }
    if (Math.min(...cells) > bound) return bound + 1
    before = above
    above = cells
  }
  return above.at(-1)!
}

/** How far a misspelt word of this length may lie from the right one. */
export function maxTypoDist100(length: number): number {
  if (length <= 3) return 0
  return length <= 8 ? 1 : 2
}

const nameOf = (path: string) => path.toLowerCase().split('/').at(-1)!

/** Files that may have been meant, nearest first. A file of exactly that name is no near miss. */
export function fuzzyFileCands100(wanted: string, paths: readonly string[]): string[] {
  const name = nameOf(textOf(wanted).replace(/^\.\//, ''))
  if (!name) return []
  const bound = Math.min(2, maxTypoDist100(name.replace(/\.[^.]*$/, '').length) + 1)
  return paths
    .map((path) => ({ path, distance: dlDist100(nameOf(path), name, bound) }))
    .filter(({ distance }) => distance > 0 && distance <= bound)
    .sort((one, other) => one.distance - other.distance)
    .map(({ path }) => path)
}

/** What people ask for in a hurry, and long enough that hardly another word looks like it. */
const usual = listed('weather, forecast, temperature, umbrella, tomorrow, weekend, exchange, bitcoin')
const known = new Set([
  ...usual,
  ...listed('whether, forecasts, temperatures, umbrellas, weekends, exchanges, exchanged'),
  // In other languages these are right as they are, and stand in a reminder.
  ...listed('temperatur, temperaturen, temperatura, temperaturas, température, températures'),
])
/** Too short to be told from their neighbours: "weiter" is no "wetter". */
const slips: Readonly<Record<string, string>> = {
  ...{
    tmrw: 'tomorrow',
    tommorow: 'tomorrow',
    tommorrow: 'tomorrow',
    tomorro: 'tomorrow',
    wheater: 'weather',
    weter: 'wetter',
    wettr: 'wetter',
    wettter: 'wetter',
  },
  ...{ morgne: 'morgen', mogen: 'morgen', heuet: 'heute', mañna: 'mañana', timepo: 'tiempo' },
}

/** "wheather in graz tomorow" with its slips of the thumb set right, to find out what is asked for. */
export const respelled: (text: string) => string = respeller(usual, known, slips)

/** Sets the listed words right where they were missed by a letter. `known` are words that only look like one of them. */
export function respeller(
  listedWords: readonly string[],
  known: ReadonlySet<string>,
  slips: Readonly<Record<string, string>>,
): (text: string) => string {
  const right = remembered((word) => {
    if (Object.hasOwn(slips, word)) return slips[word]!
    if (known.has(word) || word.length < 6 || listedWords.includes(word)) return ''
    const isMeant = (name: string) =>
      name[0] === word[0] && dlDist100(word, name, maxTypoDist100(name.length)) <= maxTypoDist100(name.length)
    return listedWords.find(isMeant) ?? ''
  }, 5000)
  return (text) => text.replace(alone, (written) => right(written.toLowerCase()) || written)
}
/** In "Pasword123" and "Pasword!1" nothing was missed: they are names or passwords. */
const alone = /(?<![\p{L}\d!#$%&*+@^_~])\p{L}{3,16}(?![\p{L}\d]|[!#$%&*+@^_~?]+[\p{L}\d]|[.-]\d)/gu
