import type { BuildJob } from '#builder/job/job-record'
import { state } from '#core/state'
import { findMeant, findNearOrAny } from '#memory/find-record'
import { isGeneral, type Mention, mentionOf, partMentioned } from '#memory/mentions'
import { isAkin } from '#rules/language/titles'
import { escapePattern } from '#rules/phrases'
import { sayingOf, signsOf } from '#wishes/patterns'
import { firstOf, folded, is, isFiller, said } from '#wishes/said'

/** What somebody speaks of who wants an app changed: the one at hand, or another by its name. */

export interface Named {
  id: string
  title: string
  /** "The tea timer" may be the egg timer, or none. */
  isDoubtful?: true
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

/**
 * Those of which a message says the most: "the cups thing from yesterday" is "cups to grams". Of several with one name, the chat in
 * which each was built tells them apart.
 */
export function namedIn(text: string): Named[] {
  const known = builds().flatMap((build) => {
    const mention = mentionOf(build.title, text)
    return mention ? [{ build, ...mention }] : []
  })
  if (known.length === 0) {
    const parts = builds().filter(({ title }) => partMentioned(title, text))
    // "In the app for the gym" may have been built in the chat about that.
    return parts.length > 0 ? parts : builds().filter((build) => mentionOf(inWhichChat(build), text)?.isPlace)
  }
  const plain = known.filter(({ isOfOther }) => !isOfOther)
  const found = plain.length > 0 ? plain : ofOthers(known, text)
  const most = Math.max(...found.map(({ weight }) => weight))
  const closest = found.flatMap(({ build, weight }) => (weight === most ? build : []))
  const there = closest.length > 1 ? closest.filter((build) => mentionOf(inWhichChat(build), text)) : []
  return there.length > 0 ? there : closest
}

/** Which one to ask about, where a change names none that there is: what shares a word with it, or any of a few. */
export const nearIn = (text: string): Named[] =>
  findNearOrAny(builds(), text, inWhichChat).map((build) => ({ ...build, isDoubtful: true }))

/** What the chat is called in which it was built. */
export const inWhichChat = ({ id }: Named): string => homeOf(id)?.title ?? ''

const homeOf = (id: string) =>
  state.chats[state.jobShelf20.find((record) => record.id === id)?.chatId ?? ''] ??
  Object.values(state.chats).find(({ buildJob }) => buildJob?.jobId20 === id)

/** It came in an archive or with a chat. Anybody may have called it "Gmail" or "Notes". */
export const isNamedByOthers = ({ id }: Named): boolean =>
  Object.values(state.chats).some(
    ({ buildJob: job, brought }) => job?.jobId20 === id && (brought === true || job.zipSeed === true),
  )

type Found = Mention & { build: Named }

/** The "counter of glasses" may be called "Water, a glass each hour", and is no counter of steps. */
function ofOthers(found: readonly Found[], text: string): readonly Found[] {
  const words = found.flatMap(({ isOfOther }) => isOfOther?.word ?? [])
  const called = builds().filter((build) => isMeant(build, words))
  // The "house expenses" may be "Bills and expenses", from the chat about the house.
  const ofChat = builds().filter((build) => partMentioned(build.title, text) && isMeant(build, words, inWhichChat))
  const meant = called.length > 0 ? called : ofChat
  const both = found.filter(({ build }) => meant.some(({ id }) => id === build.id))
  if (both.length > 0) return both
  if (meant.length > 0) return meant.map((build) => ({ build, words, weight: 1, isPlace: false }))
  return found.flatMap(({ build, ...mention }) =>
    mention.isOfOther?.isSure ? [] : { ...mention, build: { ...build, isDoubtful: true } },
  )
}

const other = new RegExp(`(?<!\\p{L})(?:${sayingOf('theOther')})(?!\\p{L})(?<rest>.*)$|${signsOf('theOther')}`, 'iu')

/**
 * "Now the other one too", right after one was changed: the one like it. "The other buttons" are of the app at hand. Null where no other
 * is spoken of.
 */
export function otherNamed(text: string, job: BuildJob): Named[] | null {
  const found = other.exec(text)
  if (!found) return likeItNamed(text, job)
  const [next] = folded(found.groups?.rest ?? '').match(/\p{L}+/gu) ?? []
  const isApp = !next || isFiller(next) || isGeneral(next) || nameWords(job).some((word) => isAkin(word, next))
  if (!isApp) return null
  const { others, alike } = besides(job)
  return alike.length > 0 ? alike : others
}

/** "And the other caravan one": nothing tells which but what the user has in mind. */
export const speaksOfOther = (text: string): boolean => other.test(text) || oneOfKind.test(text)
/** "Same for the bills one" */
const oneOfKind =
  /(?<!\p{L})(?:and|same|for|in|on|now) (?:the|my) (?:[\p{L}'’]+ ones?|ones? (?:for|of|from|about|with))(?!\p{L})/iu

/** "O da loja também", right after the times of the choir: those of the shop. */
function likeItNamed(text: string, job: BuildJob): Named[] | null {
  const [, of] = ellipsis.exec(text) ?? []
  const named = of ? findMeant(besides(job).alike, of, inWhichChat) : []
  return named.length > 0 ? named : null
}
const ellipsis =
  /(?<!\p{L})(?:the ones? (?:for|of|from|about)|d(?:er|ie|as|en) (?:von|vo[mn]|für|zu[mr])|(?:el|la|los|las) del?|ce(?:lui|lle) (?:de|du|pour)|quell[oa] (?:di|d[ae]l?l?[ao'’]?|per)|(?:o|a|os|as) d[aeo]s?) *(?:(?:the|my|la|le|il) )?(\p{L}+)/iu

const nameWords = ({ projectName = '' }: BuildJob): string[] => folded(projectName).match(/\p{L}{3,}/gu) ?? []

/** All other apps, and those among them that are called like this one. */
function besides(job: BuildJob): { others: Named[]; alike: Named[] } {
  const others = builds().filter(({ id, title }) => id !== job.jobId20 && title !== (job.projectName ?? ''))
  const telling = nameWords(job).filter((word) => !isFiller(word))
  return { others, alike: others.filter((build) => isMeant(build, telling)) }
}

const isMeant = (build: Named, words: readonly string[], textOf?: (build: Named) => string) =>
  words.some((word) => findMeant([build], word, textOf).length > 0)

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
