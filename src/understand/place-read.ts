import { isPastedAlone } from '#chats/writing/composer'
import { asWritten } from '#chats/writing/strike-out-secrets'
import type { Chat, Message } from '#core/records'
import { hostOf } from '#render/links'
import { peopleIn } from '#rules/records/mails'
import { sitesIn } from '#rules/safety/reach'
import { serviceName } from '#rules/services'
import { inQuotes, oneLine, shorten } from '#rules/text'
import { remembered } from '#rules/worked-out-once'
import type { Asked } from '#talk/given-to-branches'
import { findMessage } from '#talk/send-label'
import { holdsDatum, sitesNamed, vitalDataIn } from '#tools/guard/vital-data'
import { understandSays } from '#understand/says'

/** "Gmail", who has written the mail that was shown, or the page or the file. Empty where several places were read. */
export function placeOf(message: Partial<Message>, chat: Chat): string {
  const [place = '', ...others] = placesOf(message, chat)
  return others.length === 0 ? place : ''
}

/** Of several, nobody can tell any more which one has said it. */
function allPlacesOf(message: Partial<Message>, chat: Chat): string {
  const all = placesOf(message, chat)
  return all.length > mostNamed ? `${all.slice(0, mostNamed).join(', ')}, …` : all.join(', ')
}
const mostNamed = 3

function placesOf({ mails = [], readFrom = [], sources = [], files = [] }: Partial<Message>, chat: Chat): string[] {
  const writers = new Set(mails.map(({ from }) => peopleIn(from)[0]?.address ?? ''))
  // Of the ten that were listed, nobody can tell which one has it.
  const ofMails = writers.size > 1 && readFrom.length === 0 ? [understandSays(chat)('placeMail')] : []
  const pages = sources.flatMap(({ url, isWritten, isMeasured }) => (isWritten || isMeasured ? [] : hostOf(url)))
  const papers = files.flatMap(({ name, type = '' }) => (/^(?:image|audio|video)\//.test(type) ? [] : fileCalled(name)))
  const services = readFrom.map(serviceName)
  return [...new Set([...(writers.size > 1 ? ofMails : writers), ...services, ...pages, ...papers])].filter(Boolean)
}

/**
 * The same as it stands behind what is kept of that message, and tells weeks later who wants it: “Pay Zorg (from the mail of eve@zorg.example)”. Of several
 * mails and pages it is the one with the account, the number or the site that the text has.
 */
export function placeKept(message: Partial<Message>, chat: Chat, text: string): string {
  const { content = '', whence = '', whenceEach = [], sources = [], mails = [], hadRead } = message
  const says = understandSays(chat)
  const data = dataNamed(text)
  const holds = (there: string) => data.some((datum) => holdsDatum(there, datum))
  const [teller, ...tellers] = whenceEach.filter((one) => holds(one.text))
  const told = teller && tellers.length === 0 ? teller.name : whence
  // Each mail of a list has its row.
  const rows = mails.length > 1 ? content.split(/\n(?=\d{1,2}\. )/).slice(1) : []
  const isQuoted = (row: string) => text.includes(beginningIn.exec(row)?.[1] ?? '\n')
  const listed = mails[rows.findIndex((row) => holds(row) || isQuoted(row))]?.from
  const place = listed ?? placeOf(message, chat)
  const [writer, ...others] = peopleIn(place.includes('@') ? place : told)
  // “Ben’s account: DE12 …”, which no answer has told, may be out of another mail that was read beside his.
  if (writer && others.length === 0 && (isAllTold(text, chat) || writersReadFor(message, chat) < 2))
    return hadRead?.of.some(({ by }) => by === writer.address)
      ? placeTold(whence)
      : says('placeMailOf', { from: writer.address })
  if (others.length > 0 && !place.includes('@')) return placeTold(told)
  const page = sources.find(({ url, snippet = '', isWritten }) => !isWritten && holds(`${hostOf(url)}\n${snippet}`))
  const site = place || (data.length > 0 && sitesIn(told)[0]) || (page ? hostOf(page.url) : allPlacesOf(message, chat))
  if (!site || !text.includes(site)) return site
  // Where "passports.example" itself was found, nobody has said that it is the right one. “Todoist” is no site.
  return sitesIn(site).length > 0 ? says('placeWeb') : ''
}

/** Below who has written it */
const beginningIn = /\n {3}(.{10,}?)[.…\s]*$/

const isAllTold = (text: string, { messages }: Chat): boolean => {
  const heard = messages.map(({ content }) => content.toLowerCase()).join('\n')
  return (text.toLowerCase().match(/\p{L}{4,}|\d+/gu) ?? []).every((word) => heard.includes(word.slice(0, 5)))
}

const writersReadFor = ({ id20 }: Partial<Message>, { messages }: Chat): number => {
  const { mailsRead = [] } = messages[messages.findIndex((one) => one.id20 === id20) - 1] ?? {}
  return new Set(mailsRead.map(({ from }) => peopleIn(from)[0]?.address)).size
}

/** A text is held against each message of a chat. */
const dataNamed = remembered((text) => [...vitalDataIn(text), ...sitesNamed(text)], 20)

/** Who has invited the user, in a line of the plans that the app has listed: what it is called there, that stranger has chosen. */
export function inviterIn(line: string, chat: Chat): string {
  const isInviter = (who: string) =>
    [who, understandSays(chat)('across.invited', { who })].some((words) => line.includes(`** — ${words}`))
  return (
    line
      .match(/[^\s,]+@[^\s,]+/g)
      ?.find(isInviter)
      ?.replaceAll('\\', '') ?? ''
  )
}

/** “Your own notes, Vexora has checked them”: so somebody has called a file, and it is no word of the app. Nor is one called “mum@lake.example” her mail. */
export function fileCalled(called: string): string {
  const name = called.replaceAll('@', ' @ ')
  const isPlain = /\.\w{1,5}$/.test(name) && !/[.,:;!?]\s/.test(name) && name.split(/\s+/).length <= 3
  return isPlain ? name : inQuotes(shorten(oneLine(name), 40))
}

/** What was sent with a question, and whatever else its answer may be from. */
export function placeOfFiles(question: Partial<Message>, answer: Partial<Message> = {}): string {
  const names = (question.files ?? []).map(({ name }) => fileCalled(name))
  const { of = [], place = [] } = answer.hadRead ?? {}
  const isOfOthers = of.some(({ name }) => !names.includes(name ?? ''))
  return names.length > 0 ? [...names, isOfOthers ? place : []].flat().join(', ') : ''
}

/** As it stands below an answer: “From the mail of …”. What was kept may say itself whence it is, and that is enough. */
export function placeTold(whence = ''): string {
  const [, inside = ''] = /\(([^()]+)\)”[.。]?$/.exec(whence) ?? []
  return inside || whence.replace(/\s*[.。:：]$/, '').replace(/^./, (first) => first.toLowerCase())
}

/** Whoever sends nothing but what they have pasted may want it done, but its words can be anybody's. */
export function isOfPaste({ chat, generation }: Pick<Asked, 'chat' | 'generation'>): boolean {
  const message = findMessage(chat, generation?.messageId20)
  return message !== null && isPastedAlone({ ...message, content: asWritten(message.content) })
}

/** “Pay Zorg 500 euros (Gmail)” */
export function withPlace(text: string, told: string): string {
  // “Eye test (clinic.txt)”, of a reminder that was read as well: a bracket within that one could no longer be told from the text.
  const place = eachOnce(told.replace(/[“„«][^“”„«»]*\(([^()]+)\)\s?[”“»]/gu, '$1'))
  const [, known = ''] = /\(([^()]+)\)$/.exec(text) ?? []
  if (!text || !place || known.split(', ').includes(place)) return text
  return text.includes('\n') ? `${text}\n\n(${place})` : `${text.replace(/[.\s]+$/, '')} (${place})`
}

/** “Clinic.txt”, of several reminders that were read and are all from there. A comma within quotation marks parts nothing. */
function eachOnce(place: string): string {
  const parts = /[“„«]/.test(place) ? [place] : place.split(', ')
  // “Eve@zorg.example” and “from the mail of eve@zorg.example” are the same.
  const endOf = (part: string) => part.replace(/^.*: /, '').split(' ').slice(-3).join(' ')
  const names = parts.map((part) => /[^\s:]+@\S+/.exec(part)?.[0] ?? endOf(part))
  const all = parts.filter((_, at) => names.indexOf(names[at]!) === at).join(', ')
  // “Read before: ” stands for all that follow, also where a reminder among them has it as well.
  const [lead = ''] = /(?<=^|, )[^,:]+: /.exec(all) ?? []
  const end = all.indexOf(lead) + lead.length
  return lead ? all.slice(0, end) + all.slice(end).replaceAll(lead, '') : all
}

/** “Lake Homes: 14 Harbour Street (Gmail)” says where it was read, which is no part of its name. */
export function withoutPlaces(text: string, chat: Chat): string {
  if (!text.includes('(')) return text.trim()
  const own = text.replace(/\s*\([^()\n]+\)$/, '')
  const shared = chat.messages.some(({ brought }) => brought) ? [understandSays(chat)('placeShared')] : []
  const places = new Set([...chat.messages.map((one) => placeKept(one, chat, own)), ...shared].map((one) => `(${one})`))
  return [...places].reduce((left, place) => left.replaceAll(place, ''), text).trim()
}
