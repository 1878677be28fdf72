import { userZone } from '#core/zone'
import { folded } from '#memory/facts/compare-facts'
import { begs } from '#rules/asks/politeness'
import { timeIn } from '#rules/asks/reminder-asks'
import { toldTongue } from '#rules/language/languages'
import { dayText, partsIn } from '#rules/time/calendar'
import { ruleArgumentsOf } from '#rules/time/said-to-rule'
import { kinNamed, living } from '#wishes/kin'
import { eachSayingOf, saying, sayingFirst, sayingOf, signsOf } from '#wishes/patterns'
import { said } from '#wishes/said'

/**
 * Small models take what is said of a friend, or what would only be, for a fact about the user. Only a clause whose subject
 * is "I" is one, or an answer or a correction that concerns the user. Whatever else holds is kept in the user's own words.
 */
export function asSaid(message: string, quote: string, fact: string, isOfUser: boolean = false): string {
  const { before, found, after } = placeOf(message, quote)
  const sentence = lastPart(before, ends) + found
  const lead = lastPart(before, pauses)
  const clause = lead + found
  // "Remind me to call my mum, she lives in Cádiz": the order is over before that.
  const ordered = goesOn.test(clause) ? sentence : pauses.test(found) ? lastPart(clause, pauses) : clause
  const isQuestion = /^[^.!?\n]*\?/.test(after)
  if (isStaged.test(sentence)) return ''
  // "Remind me to give Biscuit her drops (the cat)" tells who Biscuit is beside the order, as "call my sister Ana" does.
  const isAside = (/\(\p{L}/u.test(found) || isKinNamed(found)) && !isAboutUser(fact)
  if (!isAside && orders.some((order) => order.test(ordered))) return ''
  // "Si chiama Birba" tells it: an Italian "if" is "se".
  const isIf = begins.test(sentence) && !(/^\s*si\s/i.test(sentence) && toldTongue(message) === 'it')
  const isOpen = supposes.test(lead) || isIf || (isQuestion && asks.test(clause))
  if (isOpen && !holdsAnyway.test(found)) return ''
  if (!isAboutUser(fact) || isOfUser || firstPerson.test(found ? lastPart(lead, relative) + found : message))
    return fact
  if (ownThing.test(clause) || (found && isOfWriter(`${before}${found}`))) return fact
  // "…, she adores orchids": who that is stands before it.
  // "Remind me to check in for the flight, it's on Saturday": the order is over with the reminder.
  const told = orders.some((order) => order.test(sentence)) ? clause : sentence
  const around = told + after.split(pauses, 1)[0]!
  // Whoever dictates makes no comma, and all that was said in one breath would be known.
  const whole = (found && around.length > longestClause ? found : around).replace(opening, '').trim()
  const [first, next] = said(whole).pieces
  return withDate(next && first?.marks.has('know') ? whole.slice(next.start) : whole)
}

const longestClause = 120

/** "Our flight is on the 21st" would be of any month later, "on Friday" of any week, and "three months old today" of any day. */
function withDate(told: string): string {
  const time = timeIn(told)
  const { every, weekdays, plusDays, date } = time?.said ?? {}
  const isOfNow = !every && Boolean(weekdays || plusDays !== undefined || (date && !date.mo))
  const now = Date.now()
  const { at } = (isOfNow && ruleArgumentsOf(time!, now, userZone())) || {}
  // No reminder could come this morning any more.
  const day = plusDays === 0 ? dayText(partsIn(now, userZone())) : typeof at === 'string' && at.slice(0, 10)
  return day ? `${told} (${day})` : told
}

/** Behind "my brother Tom" stands what he is to be asked. */
function isKinNamed(found: string): boolean {
  const name = kinNamed(found)
  return name !== '' && found.trim().endsWith(name)
}

/**
 * "I'm a nurse, live in Leeds, got two kids": a clause without a subject has that of the clause before it, and where nobody
 * was named at all, its writer is meant: "allergic to penicillin btw".
 */
function isOfWriter(text: string): boolean {
  for (const [back, clause] of text.split(pauses).reverse().entries()) {
    // "Put oat milk on the list, gave up dairy": no list has given that up.
    const others = back === 0 && !beginsWithVerb.test(clause) ? otherSubject : somebodyElse
    const [own, other] = [clause.search(firstPerson), clause.search(others)]
    // "I have a friend who …", "Mein Freund, der …"
    if (tellsWho.test(clause)) return false
    if (own >= 0 || other >= 0) return other < 0 || (own >= 0 && own < other)
  }
  return true
}

/** "Got the vet at 5 tomorrow": the vet has nobody. */
const beginsWithVerb = sayingFirst('gotVet')
const tellsWho = new RegExp(`^\\s*(?:${sayingOf('whoBehindComma')})\\s|\\s(?:${sayingOf('who')}|que)\\s`, 'iu')

/** “Mam dwa koty” is Polish, and “Mam lives at 9 Mill Road” is about her. */
const iDo = `(?:${sayingOf('iDo')})\\s(?!(?:${sayingOf('heDoes')})(?!\\p{L})|${sayingOf('livesIn')})`
/** How models call the user, in the languages in which they write facts. Small ones copy the "I" of the message. */
export const userFirst: string = `^(?:${eachSayingOf('theUser')}|(?:${sayingOf('i')})(?![\\p{L}'’])|(?=${iDo}))`
const aboutUser = new RegExp(
  `${userFirst}(?:(?:'s|’s) (?:(?:first |full |last )?name|birthday|age|job|profession|home|house|flat|apartment|address)\\b|(?!['’]s|的))`,
  'iu',
)

/** "The user's sister lives in Porto" is about somebody else. */
export function isAboutUser(fact: string): boolean {
  return aboutUser.test(fact)
}

/**
 * Whom a fact is about, where that is somebody else than the user: "Anna" in "Anna's birthday is June 4" and "Anna hat am 4. Juni
 * Geburtstag", "sister" in "My sister is a vegetarian".
 */
export function ownerIn(fact: string): string {
  if (isAboutUser(fact)) return ''
  const owner = owners.map((pattern) => pattern.exec(fact)?.[1] ?? '').find(Boolean) ?? ''
  return callsSelf.test(owner) ? '' : owner
}

/** "I live at 7 Lake Road", "My account is …" */
export const isToldOfSelf = (text: string): boolean => firstPerson.test(text) || ownThing.test(text)

const ends = /[.!?\n]+/
const pauses = /[.!?,;:\n–—]+/
/** What is left of "Remember: …", and "No, …" */
const opening = new RegExp(`^[^\\p{L}\\p{N}]*(?:(?:${sayingOf('calls')})\\s?,\\s*)?`, 'iu')
const lastPart = (text: string, border: RegExp) => text.split(border).at(-1)!

/** Where the quotation stands, whatever became of its case, accents and punctuation. Without one, a single sentence counts. */
function placeOf(message: string, quote: string): { before: string; found: string; after: string } {
  const signs = [...message]
  let read = ''
  const places: number[] = []
  for (const [place, sign] of signs.entries()) {
    const letters = folded(sign)
    read += letters
    for (let count = letters.length; count > 0; count -= 1) places.push(place)
  }
  const wanted = folded(quote)
  const start = wanted ? read.indexOf(wanted) : -1
  if (start < 0) {
    const whole = message.trim().replace(/[.!]+$/, '')
    return { before: '', found: pauses.test(whole) ? '' : whole, after: '' }
  }
  const [from, to] = [places[start]!, places[start + wanted.length - 1]! + 1]
  return {
    before: signs.slice(0, from).join(''),
    found: signs.slice(from, to).join(''),
    after: signs.slice(to).join(''),
  }
}

/** "What would you do if I were vegan?", "…, ob ich Vegetarier werden soll" */
const supposes = saying('supposes')
/** "Imagine that I am a king", "Angenommen, ich hätte eine Million" */
const isStaged = sayingFirst('imagines')
/** "Should I become a vegetarian?", "Backe ich das mit Hefe?" */
const asks = sayingFirst('shouldI')
/** "Can I run with my asthma?" leaves no doubt about the asthma. */
const holdsAnyway = new RegExp(`^(?:${sayingOf('withMy')}) \\S+(?: \\S+)?$`, 'iu')
/** The rest of an order may stand behind a comma: "Schreib ihr, dass ich komme". */
const goesOn = sayingFirst('thatI')
/** Among other words these say something else: "ahora si". */
const begins = sayingFirst('if', `(?:(?:${sayingOf('butWhat')})\\s+)*`)

/** Sentences whose "I" is to be done or told somebody today, or is a role, or is to be put into other words. */
const orders = [saying('remindMe'), saying('storyWhere'), sayingFirst('tellThem', `(?:${begs},?\\s)?`)]

const wordOf = (words: string) => `(?<![\\p{L}'])(?:${words})(?!\\p{L})`
const callsSelf = new RegExp(`${wordOf(sayingOf('i', 'me'))}|${signsOf('me')}`, 'iu')
const firstPerson = new RegExp(`${wordOf(sayingOf('i', 'me', 'iDo'))}|${signsOf('me')}`, 'iu')
/** "My birthday is on 3 May" is as good as "I", and "my brother's birthday" isn't. */
const ownThing = new RegExp(`${wordOf(sayingOf('myOwn'))}(?!['’]s)`, 'iu')

const [somebodys, heDoes] = [sayingOf('my', 'his'), wordOf(sayingOf('heDoes'))]
const livingInChinese = signsOf('kin')
const owners = [
  /(?<![\p{L}-])([\p{L}-]+)['’]s?\s/u,
  new RegExp(`^(?:${sayingOf('theOrMy', 'my')})\\s(${living})(?!\\p{L})`, 'iu'),
  new RegExp(`^(\\p{Lu}[\\p{L}-]+)\\s${heDoes}`, 'u'),
  new RegExp(`(?:${sayingOf('dateOf')})\\s(?:(?:${sayingOf('theOrMy', 'my')})\\s)?(\\p{L}[\\p{L}-]+)`, 'iu'),
  new RegExp(`^(?:我的?)?(${livingInChinese})`, 'u'),
]

/** "Since the knee op" speaks of no knee that does something. */
const subject = (noun: string) =>
  new RegExp(
    `${wordOf(`${sayingOf('they')}|(?<!(?:${sayingOf('beforeThing')})\\s)(?:${somebodys})(?=\\s${noun})`)}|\\p{L}\\s(?:and\\s\\p{L}+\\s)?${heDoes}|的(?:${livingInChinese})|[他她它]`,
    'iu',
  )
/** "She", "my landlord", and whoever stands before the verb of a third person: "Dave is", "Dave hat". */
const otherSubject = subject('\\p{L}')
/** The same, and no thing. */
const somebodyElse = subject(`(?:${living})(?!\\p{L})`)
/** The subject is another one behind these. */
const relative = new RegExp(wordOf(sayingOf('who', 'whoBehindComma')), 'iu')
