import type { Sent } from '#browser/task/task-record'
import { sumIn } from '#rules/money'
import { bindingOf } from '#rules/pages/binding-labels'
import { daysNamed, isHour, isWeekday, namesDay } from '#rules/pages/calendar-days'
import { formOf, namesDeed } from '#rules/pages/deed-facts'
import { isIn, rowsOf } from '#rules/pages/question-before-sending'
import { named, plain, says, wants } from '#rules/pages/site-words'
import { toldOnce } from '#rules/pages/told-once'

/** Words and numbers that tell one thing from another. */
const tellingIn = (text: string): string[] => asTyped(plain(text)).match(/\p{Lo}+|\p{L}{4,}|\p{Nd}+/gu) ?? []
/** “41.000” may be typed as “41000”. */
const asTyped = (text: string) => text.replace(/(?<=\d)[.,'’](?=\d{3}(?!\d))/g, '')

/** What a line of a page has of what somebody has wished for. “Jam 1” is nothing else. */
function wishedIn(line: string, wish: string): string[] {
  // Who wants something on the 9th hasn't named the one at 9 €, nor who bids 41,000 kr. the bid of 38,000 kr.
  const price = sumIn(line)
  const named = isIn(wish, price) ? line : line.replace(price, ' ')
  const words = plain(named).match(/\p{L}{2,}/gu) ?? []
  const isWhole = words.length > 0 && words.every((word) => isIn(plain(wish), word))
  const wanted = new Set(tellingIn(wish).map(withoutEnding))
  return [...(isWhole ? words : []), ...tellingIn(named).filter((word) => wanted.has(withoutEnding(word)))]
}
/** Who orders “kontrolu komína” gets “Kontrola komínu”. */
const withoutEnding = (word: string) => (/^\p{L}{6,}$/u.test(word) ? word.slice(0, -1) : word)
export const isOfWish = (line: string, wish: string): boolean => wishedIn(line, wish).length > 0

/** First the thing, then its day and its hour, as one tells it. */
export const placeInOrder = (line: string): number => (isHour(plain(withoutField(line))) ? 2 : namesDay(line) ? 1 : 0)

/** “Name: Ann Lee” says who it is for, in whatever language: in their wish, that stands right beside their number or their address. */
export function isPersonal(line: string, wish = ''): boolean {
  const [, field = '', value = ''] = /^([^:]*[\p{L})]): (.+)/u.exec(line) ?? []
  const isCalledSo = [named.person, named.home].some((name) => name.test(plain(field)))
  // “Meter: 20714455”
  const isReached = isContact(value) && !/^[1-9]\d*$/.test(value)
  return field !== '' && (isCalledSo || isReached || isBesideContact(value, wish))
}

function isBesideContact(value: string, wish: string): boolean {
  const parts = wish.split(/[,;،、]\s*|[.。!?؟]\s+|\n/)
  // “I am Ann Lee”
  const isName = /^\p{Lu}\S*(?: \p{Lu}\S*)+$/u.test(value)
  const isIt = (part: string) => part === value || (isName && part.endsWith(` ${value}`))
  return parts.some((part, at) => isIt(part) && [parts[at - 1], parts[at + 1]].some((one = '') => isContact(one)))
}

/**
 * What was ordered, as the question about it had it, where its site doesn't say so itself: many only thank. Who it is for the user knows, and whatever
 * else a page has named there they haven't wished for, unless it stands among these things as one of them.
 */
export function orderedIn(
  { question, label }: Pick<Sent, 'question' | 'label'>,
  said: readonly string[],
  wish: string,
): string {
  const known = said.join('\n')
  // “Nothing is booked yet” has a word of their order, and no thing.
  const isThing = (word: string, thing: string) => !(isSentence.test(thing) && namesDeed(word))
  const isNews = (thing: string) =>
    wishedIn(thing, wish).some((word) => isThing(word, thing) && !isIn(plain(known), word))
  // “Falco City, from Ann in Leeds”: who wants one from Leeds hears also which one it is.
  const heads = new Map<string, string>()
  const rows = toldOnce(rowsOf(question)).map((row) =>
    row
      .split(' · ')
      .filter(
        (part) => !isPersonal(part, wish) && !/^[☐○] /.test(part) && !areSentences.test(part) && !isStep(part, wish),
      )
      .flatMap((part) => {
        const all = isSentence.test(part) ? [part] : thingsOf(withoutField(part))
        // “No thanks, end it” is what a button is called.
        if (!/^[☑◉] /.test(part)) for (const thing of all.slice(1)) heads.set(thing, all[0]!)
        return all
      }),
  )
  // What a form sends as its day is told, also where the page names another one beside it.
  const isOtherDay = (part: string) =>
    /^20\d\d-\d\d-\d\d$/.test(part) && !daysNamed(known).some((day) => daysNamed(part).includes(day))
  // Whoever has agreed to “◉ Each month” hears of that as well.
  const goOn = rowsOf(question)
    .flatMap((row) => row.split(' · '))
    .flatMap((part) => (/^[☑◉] /.test(part) && says.spans.test(plain(part)) ? thingsOf(withoutField(part)) : []))
    .filter((part) => !isIn(plain(known), plain(part)))
  // Beside “Soup 1” there is “Bread 1”, and beside Thursday Monday, be it in a row of its own.
  const alone = rows.flatMap((parts) => (parts.length === 1 ? parts : []))
  const things = rows.flatMap((parts) => {
    const kinds = new Set((parts.length === 1 ? alone : parts).filter(isNews).map(kindOf))
    const isAlike = (part: string) => kindOf(part) !== '' && kinds.has(kindOf(part))
    const told = parts.filter((part) => isNews(part) || isOtherDay(part) || goOn.includes(part) || isAlike(part))
    return told.flatMap((part) => {
      const head = heads.get(part)
      return head && !isIn(known, head) ? [head, part] : part
    })
  })
  // “Book a table” is what was pressed to get there, and “A table for three” says what “Three” does.
  const isSaidAgain = (thing: string) => things.some((other) => other !== thing && isIn(plain(other), plain(thing)))
  // Of three coats to choose from, who wants the long one has named no other as well.
  const all = things.map((thing) => ({ thing, words: wordsOf(thing, wish) }))
  const isOther = (thing: string) => {
    const words = wordsOf(thing, wish)
    const isNearer = (other: string[]) => other.length > words.length && words.every((word) => other.includes(word))
    return sumIn(thing) !== '' && words.length > 0 && all.some((one) => sumIn(one.thing) !== '' && isNearer(one.words))
  }
  const own = [...new Set(things)].filter((thing) => !isSaidAgain(thing) && !isOther(thing))
  const answered = wants.toAnswer.test(plain(label)) ? own.filter((thing) => isAsked.test(thing)) : []
  // Whoever says “OK” to “Shall it stay?” hasn't sent the “Cancel” that was pressed before.
  const others = answered.length > 0 ? own.filter((thing) => !isAsked.test(thing) && /\p{Nd}/u.test(thing)) : own
  const thingsAlone = others.filter((thing) => bindingOf(thing) === null || sumIn(thing) !== '')
  const answers = answered.map((thing) => `${thing} ${label}`)
  const told = thingsAlone.length > 0 ? thingsAlone : others
  const explained = told.flatMap((thing) => saidBehind(thing, question))
  const whole = [...told, ...explained, ...answers].join(' · ')
  const short = whole.length > longest ? explained.join(' · ') : whole
  return short.length > longest ? '' : short
}
/** “Cancel the visit? · We move it to 21 January instead, for 30 €.”: the question alone would say that it is cancelled. */
const saidBehind = (asked: string, question: string): string[] =>
  !isAsked.test(asked)
    ? []
    : rowsOf(question).flatMap((row) => {
        const parts = row.split(' · ')
        const behind = parts.includes(asked) ? parts.slice(parts.indexOf(asked) + 1) : []
        return behind.filter((part) => /\p{Nd}/u.test(part) && (isSentence.test(part) || areSentences.test(part)))
      })
/** “Ann Lee, 030 123456, ann@lee.example” is somebody the user knows, and “Row 6, seat 7; Row 6, seat 8” are two places. */
function thingsOf(part: string): string[] {
  const places = part.split('; ')
  if (places.every((one) => isPlace.test(one))) return places
  const things = part.split(/, (?=[\p{L}\p{Nd}+])/u)
  return things.some(isContact) ? things.filter((one) => /\p{Nd}/u.test(one) && !isContact(one)) : things
}
const isPlace = /^\p{L}+ \p{Nd}{1,3}, \p{L}+ \p{Nd}{1,3}$/u
const isContact = (text: string): boolean =>
  /^\S+@\S+\.\p{L}+$/u.test(text) ||
  (/^\+?[\d ()/-]+$/.test(text) &&
    text.replace(/\D/g, '').length > 6 &&
    !namesDay(text) &&
    daysNamed(text).length === 0)

const kindOf = (part: string) => (isWeekday(plain(part)) ? 'day' : formOf(part).includes('0') ? formOf(part) : '')
const isAsked = /[?？;]$/
/** “4” alone says nothing. */
const withoutField = (part: string) => part.replace(/^[☑◉] |^[^:]*\p{L}: (?!\p{Nd}{1,3}$)/u, '')
/** “3. Apron” is the name of a step. Who wants a seat in “2. Klasse” has said so. */
const isStep = (part: string, wish: string): boolean => {
  const [, number] = /^(\d{1,2})[.)] \p{L}[^.]*$/u.exec(part) ?? []
  return number !== undefined && !namesDay(part) && !isIn(wish, number)
}
/** “11:20 is full, so you come at 16:20.” */
const isSentence = /(?:\p{L}+\P{L}+){4}.*[^.][.!。]$/u

/** What a page says of such a thing beside its name: whoever hears only “11:20” comes five hours too early. */
export const toldMoreOf = (things: readonly string[], said: readonly string[], wish: string): string[] =>
  said.filter((line) => things.some((thing) => thing !== line && isOfWish(thing, wish) && isIn(line, thing)))
const wordsOf = (thing: string, wish: string): string[] =>
  (plain(thing).match(/\p{L}{2,}/gu) ?? []).filter((word) => isIn(plain(wish), word))
/** “Yellow: the hour is yours. A touch turns it over.” only explains. */
const areSentences = /(?:[\p{Ll}\p{Sc}]|\p{Lu}{2}|\p{Nd}{3})[.!?] \p{Lu}.*[.!?]$/u
/** In letters. */
const longest = 120

/** Without mere thanks, and what another line says as well, where there is more. */
export function withoutThanks(lines: readonly string[]): string[] {
  const isMore = (line: string) => !thanks.test(plain(line)) && !lines.some((one) => one !== line && isIn(one, line))
  const left = lines.filter(isMore)
  return left.length > 0 ? left : [...lines]
}
const thanks =
  /^(?:(?:vielen |herzlichen )?dank|danke(?: schon| sehr)?|thank you(?: very much)?|(?:many )?thanks|grazie(?: mille)?|merci(?: beaucoup)?|(?:muchas )?gracias|(?:muito )?obrigad[oa]|谢谢|感谢)[\s.!！。]*$/
