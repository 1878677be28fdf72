import type { BuildJob } from '#builder/job/job-record'
import { holdsOthersWords, surelyOwn } from '#chats/others-words'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { ownRecords } from '#memory/records-for-question'
import { exchangedIn, isSameDatum } from '#tools/guard/exchanged-data'
import { holdsDatum, sitesNamed, type VitalDatum, vitalDataIn } from '#tools/guard/vital-data'

/** `isOfBefore`: not the user has told that, it stood there before the change. */
export interface Otherwise {
  here: string
  said: string
  isOfBefore?: boolean
}

/**
 * "A page of this flyer, with our account AT61 …": the flyer may have told the model another one, and who gives money there compares no twenty
 * digits. So the app names each account, number and address that stands in the files in the place of the user's, or of what was there before. Where
 * others have had their say, it also names each site to which a button leads, and each day, hour, street and price.
 */
export async function dataOtherwise(chat: Chat, job: BuildJob): Promise<Otherwise[]> {
  const { messages } = chat
  const { files = {}, requirements20 = [], preIterate99: before = {} } = job
  const typed = messages.filter(({ role }) => role === 'user')
  const sources = new Set(requirements20.map(({ source_message_id }) => source_message_id))
  const wanted = typed.filter(({ id20 }) => id20 && sources.has(id20)).map(surelyOwn)
  const own = wanted.join('\n')
  const isSteered = holdsOthersWords(chat)
  const [there, was] = [files, before].map(dataIn) as [VitalDatum[], VitalDatum[]]
  const all = Object.values(files).join('\n')
  const known = [...typed.map(surelyOwn), ...ownRecords(), ...Object.values(before)].join('\n')
  const others = there.filter((one) => (isSteered || one.kind !== 'site') && !holdsDatum(known, one))
  // "Donate at lakeclub.example" may lead anywhere.
  const isThere = (one: VitalDatum) => there.some(isSameDatum(one)) || (one.kind !== 'site' && holdsDatum(all, one))
  const exchanged = (given: readonly VitalDatum[], isOfBefore: boolean): Otherwise[] =>
    exchangedIn(
      others,
      given.filter((one) => !isThere(one)),
    ).map(({ here, missing }) => ({ here, said: missing, isOfBefore }))
  const told = exchanged([...vitalDataIn(own), ...sitesNamed(own)], false)
  const changed = exchanged(was, true).filter(({ here }) => told.every((one) => one.here !== here))
  const readable = readableOf(files)
  const compare = async () =>
    (isSteered && (await late.otherOnPage?.(own, readable, `${readable}\n${all}`, known))) || []
  return [...told, ...changed, ...(await guard('Comparing a page with what was said', compare, []))]
}

type Files = Readonly<Record<string, string>>
const readableOf = (files: Files): string => Object.entries(files).map(readableIn).join('\n')
const dataIn = (files: Files): VitalDatum[] => [
  ...vitalDataIn(readableOf(files)),
  ...sitesNamed(linksIn(Object.values(files).join('\n'))),
]

const linksIn = (text: string): string =>
  Array.from(text.matchAll(/<a\s[^>]*?href=["']?(https?:[^"'\s>]+)/gi), ([, url]) => url).join('\n')

/** Styles and drawings are full of numbers. Where a button writes to or whom it calls, stands in its tag. */
function readableIn([path, text]: [string, string]): string {
  if (/\.(?:css|svg)$/i.test(path)) return ''
  const reached = (tag: string) => ` ${/(?:mailto|tel):([^"'?\s>]+)/i.exec(tag)?.[1] ?? ''} `
  return /\.html?$/i.test(path) ? text.replace(/<(style|svg)\b[\s\S]*?<\/\1>|<[^>]*>/gi, reached) : text
}
