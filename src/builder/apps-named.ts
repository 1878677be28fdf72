import type { BuildJob } from '#builder/job-record'
import { state } from '#core/state'
import { mentionOf } from '#memory/find-record'
import { escapePattern } from '#rules/phrases'
import { firstOf, folded, is, said } from '#wishes/said'

/** What somebody speaks of who wants an app changed: the one at hand, or another by its name. */

export interface Named {
  id: string
  title: string
}

/** What was built here and is called something, be it finished or not. */
export function builds(): Named[] {
  const finished = state.jobShelf20.map(({ id, name }) => ({ id: id ?? '', title: name }))
  const known = new Set(finished.map(({ id }) => id))
  const others = Object.values(state.chats).flatMap(({ buildJob: job }) => {
    const { jobId20: id = '', projectName: title = '', hiddenFromChat20 } = job ?? {}
    return id && title && !hiddenFromChat20 && !known.has(id) ? [{ id, title }] : []
  })
  return [...finished, ...others]
}

/** Those of which a message says the most: "the cups thing from yesterday" is "cups to grams". */
export function namedIn(text: string): Named[] {
  const known = builds().map((build) => ({ build, weight: mentionOf(build.title, text)?.words.length ?? 0 }))
  const most = Math.max(...known.map(({ weight }) => weight), 1)
  return known.flatMap(({ build, weight }) => (weight === most ? build : []))
}

/**
 * The apps that a message wants changed where that may be another than the one at hand. None: it is that one. Several, and that one
 * among them: only the user can say.
 */
export function othersNamed(text: string, atHand: BuildJob): Named[] {
  const here: Named = { id: atHand.jobId20 ?? '', title: atHand.projectName ?? '' }
  const named = builds().flatMap((build) => {
    const mention = build.id === here.id || build.title === here.title ? null : mentionOf(build.title, text)
    return mention ? [{ build, ...mention }] : []
  })
  const own = mentionOf(here.title, text)
  const said = folded([here.title, atHand.specText20, ...Object.values(atHand.files ?? {})].join('\n'))
  const isOfHere = (word: string) => new RegExp(`(?<!\\p{L})${escapePattern(word)}`, 'u').test(said)
  // "Make the timer in the quiz larger", and "the answers" of any quiz.
  const meant = named.filter(
    ({ words, isPlace, build }) =>
      !(own?.isPlace && !isPlace) &&
      (words.some((word) => !isOfHere(word)) || (isPlace && folded(text).includes(folded(build.title)))),
  )
  const most = Math.max(...meant.map(({ words }) => words.length))
  const closest = meant.filter(({ words }) => words.length === most)
  const isPlain = closest.every(
    ({ words, isPlace }) =>
      words.some((word) => !isOfHere(word)) &&
      // The "river quiz" is no more than one quiz.
      (isPlace || !(adds(text) || own?.words.some((word) => !words.includes(word)))),
  )
  const others = closest.map(({ build }) => build)
  return isPlain ? others : [...others, here]
}

/** "Put the weather at the top" may want it in the app at hand. */
const adds = (text: string) => is(firstOf(said(text).pieces, 'could'), 'put', 'show')
