import { knownAddresses } from '#chats/known-addresses'
import { holdsOthersWords, surelyOwn } from '#chats/others-words'
import { guard } from '#core/guard'
import type { Chat } from '#core/records'
import { atDesk } from '#files/desk/call'
import { withHarmlessCells } from '#files/office/harmless-formula'
import type { filesSays } from '#files/says'
import { escapeText } from '#kit/markup'
import { harmlessDrawing, harmlessPage } from '#render/harmless-drawing'
import { loadingNothing } from '#render/loading-nothing'
import { literal } from '#rules/language/literal'
import {
  addressInCode,
  doneOnOpening,
  films,
  sitesAsked,
  sitesOfData,
  sitesOfScript,
  sitesOfSettings,
} from '#rules/pages/sites-asked'
import { harmIn } from '#rules/safety/harmful-commands'
import { hostsForPage, isOpenTo } from '#rules/safety/hosts-for-page'
import { endingOf } from '#rules/safety/paths'
import { plainAddress, sitesIn } from '#rules/safety/reach'
import { cut } from '#rules/text'
import withoutCalls from '../render/without-calls.js?raw'
import writtenWindow from '../render/written-window.js?raw'
import leadsNowhere from './leads-nowhere.js?raw'

export interface Kept {
  text: string
  /** With these it would have spoken, and may not. */
  barred: string[]
  /** With these it speaks once the user starts it: nothing holds a script on their own computer. */
  used: string[]
  /** The line by which it would delete what is the user's own, or open their computer. */
  harm?: string
}

/**
 * Whoever opens a file is asked nothing. Others may have told the model to have it load a picture by an address that says what it knows: so a
 * page speaks with sites that the user has named, and what shows a drawing or a note loads nothing else either. `own` is the
 * user's file of that name, which goes on to use what it uses, and `read` is what the model had before it.
 */
export function keptFromStrangers(written: string, name: string, chat: Chat, own: string, read: string = ''): Kept {
  const ending = endingOf(name)
  const text = withHarmlessCells(name, written, own)
  if (!holdsOthersWords(chat)) return { text, barred: [], used: [] }
  const last = chat.messages.findLast(({ role }) => role === 'user')
  const [before, used] = [own, text].map((file) =>
    [sitesOfScript, sitesOfData, sitesOfSettings].flatMap((sitesOf) => sitesOf(name, file)),
  )
  const said = [...knownAddresses(chat.messages).open, ...(last ? sitesIn(surelyOwn(last)) : []), ...sitesAsked(own)]
  const hosts = hostsForPage([...new Set([...said, ...before!])])
  const kept = openedAlone(ending, text, hosts, foundIn(chat, [read, own]))
  const harm = harmIn(name, text)
  return {
    ...kept,
    used: used!.filter((site) => !isOpenTo(site, hosts)),
    ...(harm && !own.includes(harm) && { harm }),
  }
}

/** What whoever gets such a file has to know before they open or start it. */
export function toldOf({ barred, used, harm }: Kept, says: ReturnType<typeof filesSays>): string[] {
  return [
    ...(barred.length > 0 ? [says('edit.barred', { sites: barred.join(', ') })] : []),
    ...(used.length > 0 ? [says('edit.uses', { sites: used.slice(0, mostSites).join(', ') })] : []),
    ...(harm ? [says('edit.harm', { line: literal(cut(harm, longestHarm)) })] : []),
  ]
}
const mostSites = 5
const longestHarm = 120

/** The same for one of the user's own that is changed. As long as nothing comes in that could load, all the rest of it stays to the letter. */
export function keptInChange(written: string, name: string, chat: Chat, own: string, read: string = ''): Kept {
  const ending = endingOf(name)
  const isNote = /^(?:md|markdown)$/i.test(ending)
  const isPage = writers.some(([of]) => of.test(ending))
  const partsOf = (text: string) => (isNote ? text.split('\n') : (text.match(markup) ?? []))
  const there = new Set(partsOf(own))
  const come = partsOf(written).filter((part) => !there.has(part))
  const isQuiet = isNote ? (line: string) => !mayPicture.test(line) : quietWith(foundIn(chat, [read, own]))
  return isPage && come.every(isQuiet)
    ? { text: written, barred: [], used: [] }
    : keptFromStrangers(written, name, chat, own, read)
}

/** Within these, each word may do something. */
const markup = /<(script|style)\b[\s\S]*?(?:<\/\1\s*>|$)|<[^<>]*>?/gi
/** Where a picture is may stand in a line of its own. */
const mayPicture = /!\[|<[a-z!?/]|^[\s>*+-]*\[[^\]]*\]:/i

/** A tag that runs nothing, and names nothing elsewhere but where a known link leads. */
const quietWith = (mayLead: MayLead) => (part: string) => {
  const elsewhere = Array.from(part.matchAll(valueElsewhere), ([, value]) => value!)
  return quiet.test(part) && elsewhere.every((url) => /^<a\s/i.test(part) && mayLead(url))
}
const quiet =
  /^<\/?(?!(?:script|style|link|meta|base|iframe|object|embed|form|set|animate\w*)\b)[a-z][a-z\d]*(?:\s+(?!on|style|src(?:set|doc)|ping|form)[a-z-]+(?:="[^"&\\\t\r\n]*")?)*\s*\/?>$/i
const valueElsewhere = /="\s*((?:[a-z][a-z\d+.-]*:|\/\/)[^"]*)"/gi

/** Any other link may say what was told here. */
function foundIn({ messages }: Chat, read: readonly string[]): MayLead {
  const { isKnown, links } = knownAddresses(messages, read)
  return (url) => isKnown(url) || links.has(plainAddress(url))
}

type Written = Omit<Kept, 'used' | 'harm'>
/** Whether a link may be followed without a question. */
type MayLead = (url: string) => boolean

/** As it may be opened from a disk, by the program that goes with its ending. */
export function openedAlone(ending: string, text: string, hosts: readonly string[], mayLead?: MayLead): Written {
  const write = writers.find(([of]) => of.test(ending))?.[1]
  return write?.(text, hosts, mayLead) ?? { text, barred: [] }
}

/**
 * What a page hands over holds what was entered there, and its code may be anybody's. It speaks with nobody, wherever it is opened. Where that can't be
 * seen to, `told` gets what it would ask for.
 */
export async function handedOver(file: Blob, name: string, told: string[] = []): Promise<Blob> {
  const ending = endingOf(name)
  if (ending === 'zip') return guard('Looking into an archive of an app', () => eachHandedOver(file, told), file)
  const start = await file.slice(0, 5).text()
  // What can't be read here, its own program may well mend and open.
  if (start === '%PDF-' || start.startsWith('PK\u0003')) {
    const asked = await guard('Looking into a file of an app', () => atDesk('askedOnOpening', [file]), [name])
    told.push(...asked.map((one) => one || name))
    return file
  }
  const given = await lettersOf(file)
  const isTable = /^(?:[ct]sv|tab)$/i.test(ending)
  const isWritten = writers.some(([of]) => of.test(ending)) && (!/^(?:doc|xls)$/i.test(ending) || /^\s*</.test(given))
  if (isTable || isWritten) {
    const { text } = openedAlone(ending, isTable ? withHarmlessCells(`.${ending}`, given) : given, usual)
    return text === given ? file : new Blob([text], { type: file.type })
  }
  const isFilm = films.name.test(name)
  const done = doneOnOpening(name, isFilm ? await startOf(file) : given)
  if (done === 'loads') told.push(...sitesOfData(name, given))
  if (done === 'anything') told.push(name)
  return file
}

/** Each byte as a letter. */
const startOf = async (file: Blob) => new TextDecoder('latin1').decode(await file.slice(0, 12).arrayBuffer())

/** Its own program reads two bytes as one letter, too. Spreadsheets go by the sign at its start. */
async function lettersOf(file: Blob): Promise<string> {
  const bytes = new Uint8Array(await file.arrayBuffer())
  const [first, second] = bytes
  const encoding = first === 0xff || second === 0 ? 'utf-16le' : first === 0xfe || first === 0 ? 'utf-16be' : 'utf-8'
  return new TextDecoder(encoding, { ignoreBOM: true }).decode(bytes)
}

async function eachHandedOver(archive: Blob, told: string[]): Promise<Blob> {
  const [{ openArchive }, { replaceMembers }] = await Promise.all([
    import('#files/archives/open-archive'),
    import('#files/archives/replace-members'),
  ])
  const { members, unpack } = await openArchive(archive)
  const changes = new Map<string, Uint8Array>()
  const hasPage = members.some(({ name }) => /\.html?$/i.test(name))
  for (const member of members.filter(({ isFolder }) => !isFolder)) {
    const given = new Blob([...unpack(member)] as BlobPart[])
    const more: string[] = []
    const kept = await handedOver(given, member.name, more)
    // The script of a page lies beside it.
    told.push(...more.filter((one) => !hasPage || !/\.js$/i.test(one)))
    if (kept !== given) changes.set(member.name, new Uint8Array(await kept.arrayBuffer()))
  }
  return (changes.size > 0 && (await replaceMembers(archive, changes))) || archive
}

/** A drawing without any of these loads nothing. Its forms have addresses for names. */
const mayLoad = [
  /<script|<foreignObject|\bon\w+\s*=|&#|<!ENTITY|\\|url\(\s*["']?(?!#)/i,
  /(?<!xmlns(?::\w+)?\s*=\s*["'][^"']*)(?:\/\/|https?:)/i,
]
/** Written out, by the letters' numbers, or as a folder on somebody's machine. */
const namesPlace = new RegExp(String.raw`${mayLoad[1]!.source}|=[^<>]*&#|\\\\`, 'i')
/** Drawing programs note their own address, where nothing is loaded. */
const notes = /<!--[^<]*-->|\srdf:\w+="[^"<]*"/g
const loadsMore = (text: string) => mayLoad.some((sign) => sign.test(text.replace(notes, '')))

/** By these, a browser makes a page or a drawing of data, which it would show as they stand, or hands them to an office program. */
const asPage =
  /<\?(?:xml-stylesheet|mso-application)[\s\S]*?\?>|<!DOCTYPE[^>]*\[[\s\S]*?\]\s*>|\bxmlns(?=[:\w.-]*\s*=\s*(?:"[^"]*(?:xhtml|svg|&)|'[^']*(?:xhtml|svg|&)))/gi
const asData = (text: string) => text.replace(asPage, (sign) => (sign.startsWith('<') ? ' ' : 'of'))

const writers: readonly [ending: RegExp, (text: string, hosts: readonly string[], mayLead?: MayLead) => Written][] = [
  [
    /^s?html?$/i,
    (text, hosts, mayLead) => ({
      text: speakingWith(hosts, text, mayLead),
      barred: sitesAsked(text).filter((site) => !isOpenTo(site, hosts)),
    }),
  ],
  [/^svg$/i, (text) => ({ text: loadsMore(text) ? harmlessDrawing(text) : text, barred: [] })],
  [/^(?:xml|rss|atom|xht(?:ml)?)$/i, (text) => ({ text: loadsMore(text) ? asData(text) : text, barred: [] })],
  // Many an app exports a table so.
  [
    /^(?:doc|xls)$/i,
    (text) => ({ text: /^\s*</.test(text) && namesPlace.test(text) ? harmlessPage(text) : text, barred: [] }),
  ],
  [/^(?:md|markdown)$/i, (text, hosts) => ({ text: loadingNothing(text, hosts), barred: [] })],
]

/** Libraries and the weather are loaded by any page, and no page leads there. */
const isNamed = (host: string) => !usual.includes(host)
const usual = hostsForPage([])

/** Of a page that was handed over before, and has been changed since. */
const formerBounds =
  /^<meta http-equiv="Content-Security-Policy"[^>]*>\n(?:<script data-open="[^"]*">[\s\S]*?<\/script>\n)?/

/**
 * No policy keeps a browser from calling ahead there, and the name of a host may say a lot. A script of the page can still have it do so: online, a header
 * forbids that, and a file has none.
 */
const callsAhead = /<link\b(?=[^>]*(?:preconnect|dns-prefetch|\brel\s*=\s*["']?[^"'>]*&))[^>]*>/gi

/** A page that speaks with these hosts alone and leads to nobody else unasked, wherever it is opened. */
export function speakingWith(hosts: readonly string[], page: string, mayLead: MayLead = () => true): string {
  const here = ["'self'", 'file:', 'data:', 'blob:']
  // From a disk, a host without its scheme is none on the web. "http" stands for "https" as well.
  const named = [...hosts, 'localhost:*', '127.0.0.1:*'].flatMap((host) => [host, `http://${host}`, `ws://${host}`])
  const sources = [...here, ...named].join(' ')
  const policy = `default-src ${sources} 'unsafe-inline' 'unsafe-eval'; form-action ${sources} mailto:`
  const [start] = /^\s*(?:<!doctype[^>]*>\s*)?/i.exec(page)!
  // Further on it could stand in the middle of a tag, or behind a script.
  const open = escapeText(
    JSON.stringify({ hosts: hosts.filter(isNamed), links: (page.match(addressInCode) ?? []).filter(mayLead) }),
  )
  const before = `<meta http-equiv="Content-Security-Policy" content="${policy}">\n<script data-open="${open}">\n${[leadsNowhere, withoutCalls, writtenWindow].join('\n')}</script>\n`
  return `${start}${before}${page.slice(start.length).replace(formerBounds, '').replace(callsAhead, '')}`
}
