import { ordinalIn } from '#rules/asks/follow-ups'
import { timesIn, wholeTime } from '#rules/asks/reminder-asks'
import { saying, sayingOf, sayingOnly, signsOf } from '#wishes/patterns'
import { isWordOf, says } from '#wishes/said'
import { verbs } from '#wishes/told'

/**
 * Whether a reminder makes sense only beside what was said before: "post it", "at least start", "prenotarlo". When it comes, nobody
 * remembers what that was, and a model that has read the talk can say it. Where it is in doubt, the answer is yes: that costs a
 * moment, and no meaning.
 */
export function leansOnTalk(text: string, order: string): boolean {
  const telling = (text.match(/[\p{L}\p{N}][\p{L}\p{N}'’-]*/gu) ?? []).filter(
    (word) => !isWordOf(word, 'little', 'article', 'own', 'too', 'again', 'urges', 'backward') && !idle.test(word),
  )
  const [only = '', ...others] = telling
  if (pointing.test(text) || ofOwner.test(text) || beforeVerb.test(order)) return true
  // "Le deuxième", "number 2": one of those that were told.
  if ((others.length === 0 && ordinalIn(only) !== null) || numbered.test(text)) return true
  return (
    !/\p{Script=Han}/u.test(text) &&
    others.length === 0 &&
    (!only || ownerAlone.test(only) || neverAlone.test(only) || (wantsThing(only) && !says(order, 'every')))
  )
}

/** What is measured, fed or called each evening was named before, and so was of what "the next" is one. */
const neverAlone = sayingOnly('neverAlone')
/** "Remind me of Ann’s", "… lo de Luis" */
const ownerAlone = /^\p{Lu}\p{L}+['’]s$/u
const ofOwner = /^(?:[lL]o|[eE]l|[lL][ao]s?|[qQ]uell[oaie]|[cC]el(?:ui|le)|[oOaA]s?) d[eoia]l?l?[oa]? ?\p{Lu}\p{L}+$/u

const numbered = new RegExp(`^(?:\\p{L}{1,4} )?(?:${sayingOf('number')}) \\d{1,2}\\W*$`, 'iu')

/** "To call" and "to reply" leave open whom, and "my bit" what was agreed, where "to stretch", "the tea" and "to write every day" say all. */
const wantsThing = (word: string): boolean =>
  isWordOf(word, ...verbs, 'chore', 'reply', 'check', 'find', 'done', 'start', 'finish') || withoutThing.test(word)
const withoutThing = sayingOnly('withoutThing')

/** What stands for a thing, a person or a place that was named: "it", "dort", "comprarlo" */
const pointing = new RegExp(
  `(?<![\\p{L}'’])(?:${sayingOf('pointsBack')})(?!\\p{L})|(?<!\\p{L})(?:${sayingOf('oneToThree')})\\W*$|${signsOf('pointsBack')}`,
  'iu',
)

/** "De l'ouvrir", "d'y aller", "que lo compre" */
const beforeVerb = new RegExp(`(?<!\\p{L})(?:${sayingOf('objectBefore')})`, 'iu')

const idle = sayingOnly('saysNothing')

/**
 * "Gotta call the bank, i always forget", "faut que j'appelle", "the parcel, he comes between 12 and 2": somebody still speaks there.
 * "Tell Lea by Thursday" and "pagar a luz sexta" have a time in them that is no part of the thing.
 */
export function isStillTalk(text: string): boolean {
  const [, ...asides] = text.split(betweenParts)
  const isAside = (part: string) => part.split(/\s+/).length > 3
  const deadlines = text.split(/(?<!\p{L})(?:by|before) /iu).slice(1)
  const last = /\p{L}{4,}$/u.exec(text)?.[0] ?? ''
  return (
    speaking.test(text) ||
    (/[,;]/.test(text) && asides.some(isAside)) ||
    deadlines.some((rest) => timesIn(rest)[0]?.start === 0) ||
    (timesIn(last).length === 0 && wholeTime(`${last} 9:00`)?.said.weekdays !== undefined)
  )
}
const betweenParts = new RegExp(`[,;]\\s+|\\s(?:${sayingOf('and')})\\s`, 'iu')
const speaking = saying('stillSpeaks')
