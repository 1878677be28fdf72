import { turning } from '#rules/language/literal'
import { listed } from '#rules/phrases'
import { listOf, recordOf } from '#rules/record'
import { oneLine, textOf } from '#rules/text'
import { dayText, hourText, partsIn } from '#rules/time/calendar'

/** A mail as the server has found it. Everything in it was written by others. */
export interface Mail {
  id: string
  threadId: string
  subject: string
  from: string
  to: string
  cc: string
  /** Where answers are wanted, when that isn't the sender. */
  replyTo: string
  /** As the sender's clock showed it. */
  date: string
  /** The same moment, in milliseconds since 1970; 0 when nobody knows. */
  at: number
  isUnread: boolean
  snippet: string
  body: string
  attachments: string[]
  /** By which mails name each other. */
  messageId: string
  references: string
  /** In which of the user's accounts it lies, when it isn't the usual one. */
  account?: string
  /** Where that isn't Gmail. */
  mailbox?: 'outlook-mail'
}

export interface Person {
  name: string
  address: string
}

export function mailsIn(messages: unknown, account?: string): Mail[] {
  return listOf(messages).map((message) => {
    const { at, isUnread, attachments, ...fields } = recordOf(message)
    const text = (name: string) => textOf(fields[name])
    return {
      ...{ id: text('id'), threadId: text('threadId'), subject: oneLine(text('subject')), from: text('from') },
      ...{ to: text('to'), cc: text('cc'), replyTo: text('replyTo'), date: text('date'), snippet: text('snippet') },
      ...{ body: text('body'), messageId: text('messageId'), references: text('references') },
      at: Number(at) || Date.parse(text('date')) || 0,
      isUnread: isUnread === true,
      attachments: listOf(attachments).map((file) => textOf(recordOf(file).name)),
      ...(account && { account }),
    }
  })
}

/** `Ann Lee <ann@lake.example>, ben@lake.example`. Whatever has no address is left out. */
export function peopleIn(text: string): Person[] {
  const found = text
    .replace(turning, '')
    .matchAll(
      /(?:"((?:\\.|[^"\\])*)"|([^<>",;]*?))\s*<([^\s<>@]+@[^\s<>@]+)>|([^\s<>",;@]+@[^\s<>",;@]+\.[^\s<>",;@]+)/g,
    )
  return [...found].map(([, quoted, plain = '', inside, alone = '']) => ({
    name: oneLine(quoted?.replace(/\\(.)/g, '$1') ?? plain),
    address: unmistakable((inside ?? alone).replace(/[.)]+$/, '')),
  }))
}

/** "Anna, Ben and Carl". What is within quotation marks or has an address stays whole. */
export function namesIn(text: string): string[] {
  if (peopleIn(text).length === 1) return [text]
  return text
    .split(/[,;、，]|\s(?:and|und|y|et|e)\s|和/)
    .map((name) => name.trim())
    .filter(Boolean)
}

/** As a mail names them. */
export const addressed = (people: readonly Person[]): string =>
  people.map(({ name, address }) => (name ? `"${name.replace(/["\\]/g, '\\$&')}" <${address}>` : address)).join(', ')

/** "Ann Lee (ann@lake.example)" */
export const withAddress = (person: Person): string =>
  ownName(person) ? `${ownName(person)} (${person.address})` : person.address

/** With one Cyrillic letter "lake.example" is another place: it is written as machines do. */
function unmistakable(address: string): string {
  const [who, host = ''] = address.split('@')
  const isMixed = /\p{Script=Latin}/u.test(host) && /[\p{Script=Cyrillic}\p{Script=Greek}]/u.test(host)
  return isMixed && URL.canParse(`https://${host}`) ? `${who}@${new URL(`https://${host}`).hostname}` : address
}

/** Where everybody can have an address. */
const providers = listed(
  `gmail, googlemail, outlook, hotmail, live, msn, yahoo, ymail, rocketmail, icloud, mac, me, gmx, web, t-online, freenet, arcor,
    vodafonemail, posteo, mailbox, proton, protonmail, pm, tuta, tutanota, tutamail, fastmail, zoho, hey, duck, hushmail, aol, aim, mail,
    email, inbox, comcast, verizon, att, sbcglobal, bellsouth, cox, charter, earthlink, juno, optonline, shaw, rogers, telus, sympatico,
    videotron, btinternet, sky, virginmedia, talktalk, ntlworld, eircom, bigpond, optusnet, iinet, xtra, bluewin, hispeed, aon, chello,
    orange, free, sfr, neuf, wanadoo, laposte, bbox, club-internet, telenet, skynet, ziggo, kpnmail, hetnet, xs4all, libero, virgilio,
    tiscali, tiscalinet, alice, tin, fastwebnet, uol, bol, terra, ig, sapo, telefonica, spray, luukku, kolumbus, suomi24, jubii, wp, o2,
    onet, interia, op, poczta, gazeta, tlen, seznam, centrum, volny, azet, zoznam, freemail, citromail, indamail, abv, yandex, rambler,
    ukr, otenet, forthnet, hol, mynet, ttmail, walla, netvision, rediffmail, sify, vnn, fpt, viettel, qq, foxmail, 163, 126, 139, sina,
    sohu, yeah, aliyun, naver, daum, hanmail, nate, kakao, docomo, ezweb, softbank, nifty, biglobe, ocn, so-net, hinet, pchome, netvigator,
    singnet`,
)
const otherHosts = listed(
  `home.nl, planet.nl, online.no, telia.com, a1.net, sunrise.ch, ono.com, globo.com, post.cz, atlas.cz, ya.ru, bk.ru, list.ru, i.ua,
    meta.ua, dir.bg, tom.com, au.com`,
)
const isOfAnybody = (host: string): boolean =>
  otherHosts.includes(host) || (/^[\w-]+\.[a-z.]+$/.test(host) && providers.includes(host.split('.')[0]!))

const machines = /(?:^|[-._+])(?:no-?reply|do-?not-?reply|notifications?|mailer-daemon|bounces?)(?![a-z])/i
/** Nobody reads there what is answered. */
export const isMachine = ({ address }: Person): boolean => machines.test(address.split('@')[0]!)

/** A shop writes from many addresses, and two Annas are two people. */
export function ownerOf({ address }: Person): string {
  const owner = address.toLowerCase()
  const host = owner.split('@')[1] ?? ''
  return isOfAnybody(host) ? owner : host
}

export const isSame = (one: Person, other: Person): boolean => one.address.toLowerCase() === other.address.toLowerCase()

/** Also "reply.lake.example", for "lake.example". */
export function isOfOneOwner(one: Person, other: Person): boolean {
  const [short, long] = [ownerOf(one), ownerOf(other)].sort((one, other) => one.length - other.length)
  return short === long || long!.endsWith(`.${short}`)
}

/** Whoever writes chooses their name, and may take somebody else's: where one stands for two, it is told with the address. */
export function writersAmong(all: readonly string[]): (from: string) => string {
  const owners = new Map<string, Set<string>>()
  const keyOf = (person: Person) => nameOf(person).toLowerCase()
  for (const person of all.flatMap(peopleIn)) {
    const known = owners.get(keyOf(person)) ?? new Set()
    owners.set(keyOf(person), known.add(ownerOf(person)))
  }
  return (from) => {
    const [person] = peopleIn(from)
    if (!person) return oneLine(from)
    const isShared = (owners.get(keyOf(person))?.size ?? 0) > 1
    return isShared ? withAddress(person) : nameOf(person)
  }
}

/** "ann@lake.example" <eve@evil.example> is to pass for the first one. */
export const ownName = ({ name }: Person): string => (/\S@\S/.test(name) ? '' : name)
export const nameOf = (person: Person): string => ownName(person) || person.address

/** The hour for today, else the day. */
export function whenWord(at: number, now: number, zone: string, locale: string = 'en-GB'): string {
  if (!at) return ''
  const [then, today] = [partsIn(at, zone), partsIn(now, zone)]
  if (dayText(then) === dayText(today)) return hourText(then)
  const form = new Intl.DateTimeFormat(locale, {
    timeZone: zone,
    day: 'numeric',
    month: 'short',
    ...(then.y !== today.y && { year: 'numeric' as const }),
  })
  return form.format(at)
}

/** What an answer carries of the mail that it answers. */
export function quoteReply126(body: string, from: string, date: string): string {
  const lines = textOf(body).split(/\r\n?|\n/)
  const who = from ? `${from} wrote:` : 'wrote:'
  const head = date ? `On ${date}${from ? ',' : ''} ${who}` : from ? who : 'Earlier:'
  return [head, ...lines.slice(0, 40).map((line) => `> ${line}`)].join('\n')
}

export function schedSendRefused126(): string {
  return 'I cannot schedule an email to send later yet — a scheduled send needs a confirmation I can store for it, and that lands in the next writes round. I can send it now if you say so, or hold the draft here until then.'
}
