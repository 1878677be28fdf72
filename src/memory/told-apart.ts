import { namesLast } from '#chats/messages/latest-answer'
import type { Chat } from '#core/records'
import { tellingWords } from '#memory/find-record'
import { folded } from '#wishes/said'

const other = /(?<!\p{L})(?:other|ander\p{L}{1,2}|otr[oa]|autre|altr[oa]|outr[oa])(?!\p{L})|另/iu
const isYear = (number: number) => number > 1900 && number < 2100

/** "The small guest list" is the one for 8 people, and "the old bill" that of 2019. */
const bySize: readonly [said: RegExp, isOf: (number: number) => boolean, wantsMost: boolean][] = [
  [/(?<!\p{L})(?:small|little|short|klein|kurz|petit|pequen|piccol|小)/u, (number) => !isYear(number), false],
  [/(?<!\p{L})(?:big|large|long|gro(?:ß|ss)|lang|grand|gran(?!\p{L})|大)/u, (number) => !isYear(number), true],
  [/(?<!\p{L})(?:old|alt[en]|viei?l|vieux|ancien|viej|antigu|vecchi|velh|旧)/u, isYear, false],
  [/(?<!\p{L})(?:new|neue|nouve|nuev|nuov|nov[oa](?!\p{L})|新)/u, isYear, true],
]

const latest =
  /(?<!\p{L})(?:latest|newest|most recent|last|new(?!\p{L})|neu|letzt|jungst|ultim|(?:mas )?recient|nuev|derni|nouve|(?:plus |piu |mais )?recen|nuov|nov[oa](?!\p{L}))|最新|最近/u
const first =
  /(?<!\p{L})(?:oldest|old|next|first|alt|nachst|erste|viej|antigu|proxim|primer|vieux|ancien|prochain|premi|vecchi|prossim|prim[oa])/u

/**
 * Of several that a name fits, those that are meant by how it tells them apart; all of them where it doesn't. `atOf`: when each came, or
 * is to be.
 */
export function thoseToldApart<T>(
  found: readonly T[],
  nameOf: (one: T) => string,
  name: string,
  chat: Chat,
  atOf?: (one: T) => number,
): readonly T[] {
  // "The other dentist" is any but the one that the last answer has told of.
  const told = other.test(name) ? namesLast(chat) : ''
  const others = told ? found.filter((one) => !nameOf(one) || !told.includes(nameOf(one))) : []
  const left = likeLast(others.length > 0 ? others : found, nameOf, chat)
  const [, isOf, wantsMost] = bySize.find(([said]) => said.test(folded(name))) ?? []
  const numbers = left.map((one) => (nameOf(one).match(/\d+/g) ?? []).map(Number).filter((number) => isOf?.(number)))
  if (left.length < 2) return left
  if (!isOf || numbers.some(({ length }) => length !== 1)) return atOf ? byTime(left, name, atOf) : left
  const wanted = (wantsMost ? Math.max : Math.min)(...numbers.flat())
  return left.filter((_, at) => numbers[at]![0] === wanted)
}

/** "And his cake", right after "Dad's birthday card": of several cakes that for Dad's birthday. */
function likeLast<T>(found: readonly T[], nameOf: (one: T) => string, chat: Chat): readonly T[] {
  const said = found.length > 1 ? (chat.messages.findLast(({ role }) => role === 'user')?.content ?? '') : ''
  if (!goesOn.test(folded(said))) return found
  const last = new Set(tellingWords(namesLast(chat)))
  const shared = found.map((one) => tellingWords(nameOf(one)).filter((word) => last.has(word)).length)
  const most = Math.max(...shared)
  return found.filter((_, at) => shared[at] === most)
}

/** "And …", "… too" */
const goesOn =
  /^\W*(?:and|oh and|und|y|et|e|ed)(?!\p{L})|(?<!\p{L})(?:too|also|as well|auch|tambien|aussi|anche|pure|tambem)(?!\p{L})/u

/** "The latest from school", "the next dentist" */
function byTime<T>(found: readonly T[], name: string, atOf: (one: T) => number): readonly T[] {
  const said = folded(name)
  const wanted = latest.test(said) ? Math.max : first.test(said) ? Math.min : undefined
  if (!wanted) return found
  const at = wanted(...found.map(atOf))
  return found.filter((one) => atOf(one) === at)
}
