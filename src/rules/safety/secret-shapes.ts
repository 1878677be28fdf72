import { addressSaid } from '#rules/asks/address-said'
import { goesOn, idle, saidBehind, states, tells, unspaced } from '#rules/safety/secret-names'

/** A word of a sentence, with what its neighbours say of it. */
export interface Word {
  /** Without the quotes, brackets and stops around it. */
  word: string
  start: number
  end: number
  /** A colon or "is" stands before it. */
  isTold: boolean
  /** The sentence ends behind it, or goes on with something else. */
  isLast: boolean
}

export const wordsIn = (sentence: string): Word[] => {
  const found = [...sentence.matchAll(pieces)].flatMap(({ 0: raw, index }) => {
    const lead = /^(?:[:'[<]|\*\*)+/.exec(raw)?.[0].length ?? 0
    // In quotes, all of it counts: “Gr33n!Shed?”
    const isQuoted = /["“„«]/.test(sentence[index - 1] ?? '') && /["”“»]/.test(sentence[index + raw.length] ?? '')
    const word = raw.slice(lead).replace(isQuoted ? /[,.]$/ : /[,;:.?'\]>]+$|\*\*$/g, '')
    return word && !is(idle, word) ? { word, start: index + lead, end: index + lead + word.length } : []
  })
  return found.map((one, place) => {
    const before = sentence.slice(0, one.start)
    const after = sentence.slice(one.end)
    const next = found[place + 1]?.word ?? ''
    const isTold = leads.test(before.slice(-40)) || is(tells, found[place - 1]?.word ?? '')
    return {
      ...one,
      isTold,
      isLast: !next || /!$/.test(one.word) || ends.test(after) || is(goesOn, next),
    }
  })
}

const ends = new RegExp(`^["'”“»]?(?:[^\\S\\n]*(?:[\\n,;:.!?)，。；]|\\p{Script=Han})|${saidBehind})`, 'u')
const pieces = new RegExp(`https?://\\S+|${unspaced}+|(?:(?!${unspaced}|:\\p{L})[^\\s"“”„«»()，。；、：=])+`, 'gu')
/** "Password: …", "the key's …", "changed to …" */
const leads =
  /(?:(?:[:：=是为為は는은码碼]|输入?|[改换換设設][成为為])["'“„«\s]*|(?:word|code|phrase|pw|pin|key|combo|combination|login)['’]s\s+)$/iu

/** Whether it is one of the listed words as a whole. */
export const is = (list: RegExp, said: string) => {
  const word = said.replace(/!+$/, '')
  return word.match(list)?.[0] === word
}

/** With letters, and digits or signs among them: no word, address, date, number of an order, price. */
export const isStrong = (word: string) =>
  isDotted.test(word) ||
  (/^(?=.*\p{L})(?=.*[\d#$%&*+=@^_~!]|\p{L}*\?\p{L})\S{6,}$/u.test(word.replace(/!+$/, '')) &&
    !isAddress.test(word) &&
    !isNumbered.test(word))
/** "Cafe.Sem.Acucar" is no address. */
const isDotted = /^\p{L}{2,}(?:\.\p{L}{2,})+\.\p{Lu}\p{L}+$/u
export const isAddress = /^(?:https?:\/\/\S+|(?:[\w-]+\.)+\p{L}{2,}(?:[/:?]\S*)?|\S+@[\w-]+\.[\w.-]+)$/iu
/** "VH-2207", "1Password", "15:30h", "Tarif24", "0x80070056", "ב-12.5" */
const isNumbered =
  /^(?:\p{Lu}{1,5}[-_]?\d+|\p{L}+-\p{Lu}{1,3}\d+\p{L}*|\d+[-_]?\p{L}+|0x[\da-f]+|\d[\d.:/-]*\p{L}{0,3}|\p{L}+\d{1,2}|\d[\d-]*T[\d:.]+Z?|\p{Script=Hebrew}{1,2}-\d[\d.:/]*)$/u

/** "#ffee00", "#Sommer2031", "#A4471-X", "user_id2", "node@20", "C++17", "1.20.1-2+deb12", "*never*" */
export const isName =
  /^#[\p{L}\d_]+$|^#[A-Z\d-]+$|^(?:\d+:)?v?\d+\.\d+[\w.:~+-]*$|^([*_])\p{L}+\1$|^[a-z\d]+(?:_[a-z]*\d*)+$|^[\w/-]+@[\d.^~]+$|^[A-Z]{1,5}(?:\+\+|_)\d+$/u

/** "8842", "2580#", "0-7-3-9", "C4482", "45B78", and no year */
export const isCode = (word: string) =>
  /^[*#]?(?:\p{Lu}{0,2}\d(?:-?\d){2,11}\p{Lu}?|(?=\D*\d\D*\d\D*\d)\d{1,4}\p{Lu}\d{1,4})[#*]?$/u.test(word)
export const isYear = (word: string) => /^(?:19|20)\d\d$/.test(word)
/** Any word that may be a password where it is told as one. */
export const isPlain = (word: string) =>
  /^(?!\d{3}$)\S{3,}$/.test(word) &&
  !/\p{Script=Han}/u.test(word) &&
  /[\p{L}\d]/u.test(word) &&
  (isDotted.test(word) || !isAddress.test(word)) &&
  !is(states, word) &&
  !is(goesOn, word)

export const has = (list: RegExp, text: string) => text.search(list) >= 0

export const namesSite = (text: string) => text.split(/\s+/).some((word) => !word.includes('@') && addressSaid(word))
