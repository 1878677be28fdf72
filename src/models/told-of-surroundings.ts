/*
 * Writes the passages of text that tell a model what surrounds the chat: connected accounts, the
 * places for keys, the code delivered last and the user's glossary terms. The functions read the
 * shared state, the vault's list or the chat at the moment of the call and change none of them.
 * Lines are built as lists in which a missing detail is a falsy entry, filtered out before
 * joining. Where there is nothing to tell the result is empty or null, save for the passage on
 * keys, which says so in words.
 */
import { guard } from '#core/guard'
import { late } from '#core/late'
import { isRecord } from '#core/readers'
import type { Chat, Connector } from '#core/records'
import { state } from '#core/state'
import { stretches } from '#rules/answers/fences'
import { appNames } from '#rules/app-names'
import { cleanTerms } from '#rules/language/glossary'
import { cut, textOf } from '#rules/text'

/** Connected accounts with what each one permits, and which keys the app has places for. Never a key itself. */
export function connContextLine64(): string {
  const keys = `${aboutKeys}\n${[customModel(), ...vaulted()].join('\n')}`
  // When no account is connected the first part is '' and drops out, so the text then starts with
  // the keys and not with a blank line.
  return [connectedServices(), keys].filter(Boolean).join('\n')
}

export function connectedServices(): string {
  // An entry without a service is passed over, as is one whose state is anything but connected.
  const services = Object.entries(state.connectors76).filter(([, service]) => service?.state === 'connected')
  if (services.length === 0) return ''
  const hasDrive = services.some(([id]) => id === 'gdrive')
  const about = [aboutServices, hasDrive && aboutDrive].filter(Boolean).join(' ')
  return [`[Connected services — ${about}]`, ...services.map(serviceLine)].join('\n')
}

const aboutServices = `the user's own accounts, as the connector settings have them. Each one can be read: with the connector_call tool, and connection_status to check it, or in the way that is told beside the question. When the user asks for email and Gmail is listed, look there: never ask the user to paste anything, never claim that a listed service cannot be reached, and never tell what stands there without having looked. A permission to read never covers sending. Any other service is connected by the user, in Settings → ${appNames.services}.`

const aboutDrive =
  'Native Google documents, spreadsheets and slide decks open in their own apps and are never pulled through Drive: refuse to download or upload one as a whole file, and name the right app instead.'

const aboutKeys =
  '[API keys — asked about using an API key of any kind, point to the custom model box in Settings for the key of a custom model, or to the vault for a vaulted model or an API service. Never say that you cannot use a key while these places exist. Never ask the user to paste a key into the chat: keys are typed only in Settings or on the vault card, and are never shown again.]'

const serviceNames = new Map([
  ['gmail', 'Gmail'],
  ['gcal', 'Google Calendar'],
  ['gdrive', 'Google Drive'],
  ['bigquery', 'Google Cloud BigQuery'],
])

/**
 * Each detail brings its own leading separator, so an absent one leaves no stray comma. With
 * scopeLevel read and perms of Search allow and Send deny, gmail becomes: Gmail (connected, read
 * access; allowed: Search; denied: Send). An id that the map does not name is shown as it is.
 */
function serviceLine([id, service]: [string, Connector]): string {
  const { email, scopeLevel, perms = {}, needsReauth } = service
  // A permission whose answer is neither allow nor deny is not told at all.
  const permitted = (answer: string) =>
    Object.keys(perms)
      .filter((label) => perms[label] === answer)
      .join('; ')
  const allowed = permitted('allow')
  const denied = permitted('deny')
  const details = [
    'connected',
    email && ` as ${email}`,
    scopeLevel && `, ${scopeLevel} access`,
    allowed && `; allowed: ${allowed}`,
    denied && `; denied: ${denied}`,
    needsReauth && '; needs sign-in again',
  ]
  return `${serviceNames.get(id) ?? id} (${details.filter(Boolean).join('')})`
}

function customModel(): string {
  const { customEndpoint85, customModelName85, customKeySaved85 } = state
  // One of the three is enough for the fuller line below, which names what is still missing. Of
  // the key, only the flag that it is saved is read.
  if (!customEndpoint85 && !customModelName85 && !customKeySaved85) {
    return 'Custom model: not set up yet (no endpoint, no key saved)'
  }
  const endpoint = bareAddress(customEndpoint85) || 'not set'
  const name = cut(customModelName85, 120) || 'not named yet'
  return `Custom model: endpoint ${endpoint}, model ${name}, key ${customKeySaved85 ? 'saved' : 'not saved yet'}`
}

/** Keys also hide in what follows the path, and before the host. */
function bareAddress(address: string): string {
  // The s flag lets the dot run over line breaks, so nothing after the first ? or # stays. The
  // second pattern is greedy up to the last @ before the next slash, which takes a password with
  // an @ of its own as a whole.
  const bare = address.replace(/[?#].*/s, '').replace(/\/\/[^/]*@/, '//')
  return cut(bare.trim(), 120)
}

function vaulted(): string[] {
  const models = () =>
    late
      .vaultModels87List?.()
      .map(({ displayName, modelId, serviceName, verificationStatus }) => [
        cut(displayName || modelId || 'Vaulted model', 120),
        modelId && ` (${cut(modelId, 200)})`,
        serviceName && ` via ${cut(serviceName, 80)}`,
        verified(verificationStatus),
      ])
  // The reader is handed over uncalled, so that an error while listing arises inside the guard of
  // listSaved.
  return listSaved('Vaulted model', models)
}

const verified = (status?: string) => (status === 'verified' ? ', verified' : ', not verified yet')
const mostListed = 10

function listSaved(what: string, read: () => (string | undefined)[][] | undefined): string[] {
  // Null and an empty list must stay apart: null leaves the topic out, while an empty list is told
  // as none saved yet.
  const saved = guard(`Listing each ${what}`, () => read() ?? [], null)
  if (!saved) return []
  if (saved.length === 0) return [`${what}s: none saved yet`]
  const lines = saved.slice(0, mostListed).map((details) => `${what}: ${details.filter(Boolean).join('')}`)
  // With 12 saved, ten are listed and one line tells of 2 more. With ten or fewer this is zero or
  // less, and that line is left out.
  const more = saved.length - mostListed
  return more > 0 ? [...lines, `${what}s: ${more} more saved`] : lines
}

export interface DeliveredCode {
  code: string
  /** As the fence names it. */
  lang: string
  lines: number
  /** The message that it stands in. */
  msgId: string
  source: 'message' | 'job'
  /** Of a file that was built. */
  path?: string
}

/** The code that a short follow-up such as "test it" is about. */
export function lastDeliveredCode143(chat: Chat | null | undefined): DeliveredCode | null {
  for (const { role, hidden71, content, id20, failure } of newestFirst(chat?.messages ?? [])) {
    // How to connect a model is told with a few lines to copy.
    if (role !== 'assistant' || hidden71 || failure || !content?.includes('```')) continue
    // If the last closed block is blank, the walk goes on to an older message, not to an earlier
    // block of this one.
    const block = stretches(content).findLast(isClosedBlock)
    // The closing run must repeat the opening backticks. After an opening fence with the words ts
    // title, lang is ts, title is dropped, and code keeps its final line break. Without a match
    // the defaults leave code empty.
    const [, , lang = '', code = ''] = /^(`{3,})[^\S\n]*([^\s`]*)[^\n]*\n(.*)\1$/s.exec(block?.text ?? '') ?? []
    if (code.trim()) return { code, lang, lines: countLines(code), msgId: id20 ?? '', source: 'message' }
  }
  // Built files count only when no message gave any code. The last entry with text in it wins.
  for (const [path, file] of newestFirst(Object.entries(chat?.buildJob?.files ?? {}))) {
    const code = textOf(isRecord(file) ? file.content || file.text : file)
    if (code.trim()) return { code, lang: '', lines: countLines(code), msgId: '', source: 'job', path }
  }
  return null
}

/** The same for a model, which cannot run or explain what it does not see. */
export function latestCodeBlock(chat: Chat | null, longest: number): string {
  const latest = lastDeliveredCode143(chat)
  if (!latest) return ''
  const { code, path, lang, lines } = latest
  const about = [path && ` (file ${path})`, lang && ` (${lang})`].filter(Boolean).join('')
  // The number of lines is that of the whole code, even where the cut to longest shortens what
  // follows.
  return `[LAST DELIVERED CODE — the code Vexora last delivered in this chat${about}, ${lines} lines. A short follow-up such as "test it" refers to this code: test, run or explain it as it is given here.]\n${cut(code, longest)}`
}

/** Long chats are walked only as far as needed. */
function* newestFirst<T>(list: readonly T[]): Generator<T> {
  for (let at = list.length - 1; at >= 0; at -= 1) yield list[at]!
}

/**
 * Two fences of three backticks take six characters by themselves, so anything that short has no
 * content.
 */
const isClosedBlock = ({ fenced, text }: { fenced: boolean; text: string }) =>
  fenced && text.includes('\n') && text.length > 6 && text.endsWith('```')

function countLines(code: string): number {
  // Line breaks at the end do not count: a, b and two breaks after them make 2 lines.
  return code.replace(/[\r\n]+$/, '').split('\n').length
}

const ofTranslating =
  /translat|übersetz|tradu[cizt]|tradur|翻译|how do you say|wie (?:sagt man|heißt)|cómo se dice|comment dit-on/i
/** "Put this into German", "Schreib das auf Englisch" */
const intoLanguage =
  /(?<!\p{L})(?:(?:in(?:to)?|auf|ins) (?:english|german|french|spanish|italian|portuguese|chinese|japanese|englisch|deutsch|französisch|spanisch|italienisch)|(?:al?|en|em|in) (?:inglés|alemán|francés|italiano|anglais|allemand|espagnol|inglese|tedesco|francese|inglês|alemão))/iu

/** How the user wants the terms translated that stand in a message, where it asks for a translation. */
export function termsToKeep(message: string): string {
  // Either pattern is enough. The second starts only where no letter stands before it, so the end
  // of Berlin in "Berlin English" is not taken for "in English".
  if (!ofTranslating.test(message) && !intoLanguage.test(message)) return ''
  const heard = message.toLowerCase()
  // Cleaning comes first, since an empty term would be found in any message. Both sides are looked
  // for, so a translation back into the source language gets its terms too.
  const terms = cleanTerms(state.translationGlossary76).filter(({ source, translated }) =>
    [source, translated].some((term) => heard.includes(term.toLowerCase())),
  )
  const lines = terms.map(({ source, translated }) => `“${source}” = “${translated}”`)
  return lines.length > 0
    ? `\n\n[The user’s glossary: translate these terms so and not otherwise]\n${lines.join('\n')}`
    : ''
}
