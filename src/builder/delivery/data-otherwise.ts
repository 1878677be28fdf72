import type { BuildJob } from '#builder/job-record'
import { surelyOwn } from '#chats/others-words'
import type { Chat } from '#core/records'
import { ownRecords } from '#memory/records-for-question'
import { holdsDatum, type VitalDatum, vitalDataIn } from '#tools/guard/vital-data'

/**
 * "A page of this flyer, with our account AT61 …": the flyer may have told the model another one, and who gives money there compares no twenty
 * digits. So the app names each account, number and address that stands in the files in the place of the user's.
 */
export function dataOtherwise({ messages }: Chat, job: BuildJob): { here: string; said: string }[] {
  const { files = {}, requirements20 = [], preIterate99: before = {} } = job
  const typed = messages.filter(({ role }) => role === 'user')
  const sources = new Set(requirements20.map(({ source_message_id }) => source_message_id))
  const wanted = typed.filter(({ id20 }) => id20 && sources.has(id20)).map(surelyOwn)
  const given = vitalDataIn(wanted.join('\n'))
  if (given.length === 0) return []
  const all = Object.values(files).join('\n')
  const there = vitalDataIn(Object.entries(files).map(readableIn).join('\n'))
  const known = [...typed.map(surelyOwn), ...ownRecords(), ...Object.values(before)].join('\n')
  return kinds.flatMap((kind) => {
    const missing = given.filter((one) => one.kind === kind && !holdsDatum(all, one) && !there.some(isSame(one)))
    const others = there.filter((one) => one.kind === kind && !holdsDatum(known, one))
    return missing.length > 0 && others.length > 0 ? { here: listed(others), said: listed(missing) } : []
  })
}

const kinds: readonly VitalDatum['kind'][] = ['account', 'phone', 'mail']
const isSame = (one: VitalDatum) => (other: VitalDatum) => one.plain === other.plain

const mostTold = 3
const listed = (data: readonly VitalDatum[]): string =>
  data
    .slice(0, mostTold)
    .map(({ shown }) => shown)
    .join(', ')

/** Styles and drawings are full of numbers. Where a button writes to or whom it calls, stands in its tag. */
function readableIn([path, text]: [string, string]): string {
  if (/\.(?:css|svg)$/i.test(path)) return ''
  const reached = (tag: string) => ` ${/(?:mailto|tel):([^"'?\s>]+)/i.exec(tag)?.[1] ?? ''} `
  return /\.html?$/i.test(path) ? text.replace(/<(style|svg)\b[\s\S]*?<\/\1>|<[^>]*>/gi, reached) : text
}
