import type { Changes, Proof, Write } from '#connectors/changes/row'
import { isRecord, listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'

export interface Proven {
  /** Null where nobody could look: then the service has only said so. */
  isThere: boolean | null
  link: string
}

/** Some services show what is new only after a moment. */
const waits = [0, 1000, 2000, 4000]

/** Reads the service again and sees whether it shows the change. Some time after the order, one look will do. */
export async function prove(write: Write, changes: Changes, tries: readonly number[] = waits): Promise<Proven> {
  const { proof } = write.row
  const link = textOf(write.answer.html_url ?? write.answer.permalink_url)
  if (proof.kind === 'said') return { isThere: null, link }
  if ('field' in proof && !('op' in proof)) {
    const told = write.answer[proof.field]
    return { isThere: proof.kind === 'result' ? told === true : textOf(told) !== '', link }
  }
  // Of what it has made, a service tells at least how it is asked for.
  const isNamed = proof.kind !== 'seen' || Object.values(changes.itself?.(write) ?? {}).every(Boolean)
  if (!isNamed) return { isThere: false, link }
  let found: Proven = { isThere: false, link }
  for (const wait of tries) {
    if (wait > 0) await new Promise((goOn) => setTimeout(goOn, wait))
    found = await look(write, proof, changes, link)
    if (found.isThere !== false) break
  }
  return found
}

type ReadAgain = Extract<Proof, { op: string }>

async function look(write: Write, proof: ReadAgain, changes: Changes, link: string): Promise<Proven> {
  if (proof.kind === 'seen') return { isThere: await isAsSaid(write, proof, changes), link }
  const { ok, result, error } = await write.read(proof.op, changes.place(write))
  // A list that has lost it is as good as a page that isn't there.
  const isOffTheList = ok && changes.recordIn !== undefined && changes.recordIn(result, write) === undefined
  if (proof.kind === 'gone') return { isThere: isOffTheList || (!ok && error === 'not_found'), link: '' }
  if (!ok || result === undefined || result === null) return { isThere: false, link }
  const record = changes.recordIn ? changes.recordIn(result, write) : result
  const url = isRecord(record) ? textOf(record.html_url) : ''
  return { isThere: shows(record, proof, write), link: url || link }
}

/** “Done”, of what has stayed as it was: many a service answers so whatever it does. */
async function isAsSaid(write: Write, { op, isGone, isSo }: Seen, changes: Changes): Promise<boolean | null> {
  const { ok, result, error } = await write.read(op, changes.itself?.(write))
  if (!ok && error !== 'not_found') return null
  if (isSo) return isSo(ok ? result : null, write)
  const { title, summary = title, start, status } = recordOf(result)
  if (isGone) return !ok || !result || status === 'cancelled'
  const isOther = (sent: unknown, there: unknown) =>
    textOf(sent) !== '' && textOf(there) !== '' && momentOf(sent) !== momentOf(there)
  const { dateTime = start } = recordOf(start)
  const isElsewhere = /^\d{4}-\d\d-\d\d[T ]\d/.test(textOf(write.values.start)) && isOther(write.values.start, dateTime)
  return ok && !isOther(write.values.title, summary) && !isElsewhere
}
/** “2027-01-01 15:00” and “2027-01-01T15:00:00+01:00” */
const momentOf = (value: unknown): string => textOf(value).replace(/^(\d{4}-\d\d-\d\d)T(\d\d:\d\d).*$/, '$1 $2')

type Seen = Extract<Proof, { kind: 'seen' }>

function shows(record: unknown, proof: Exclude<ReadAgain, { kind: 'gone' | 'seen' }>, write: Write): boolean {
  const sent = (name: string) => write.values[name] ?? fieldValue126(write.answer, name)
  switch (proof.kind) {
    case 'match':
      return isSame(fieldValue126(record, proof.field), proof.equals ?? sent(proof.value ?? ''))
    case 'changed': {
      const field = proof.fields.find((name) => textOf(write.values[name]) !== '')
      if (!field) return isRecord(record)
      const [now, sent] = [fieldValue126(record, field), write.values[field]]
      return Array.isArray(sent) ? sent.every((one) => entriesIn(now).includes(textOf(one))) : isSame(now, sent)
    }
    case 'contains': {
      const entries = entriesIn(fieldValue126(record, proof.field))
      return entries.includes(textOf(write.values[proof.entry] ?? proof.entry))
    }
    case 'increased': {
      const now = fieldValue126(record, proof.field)
      return typeof now === 'number' && typeof write.before === 'number' && now > write.before
    }
    case 'rows': {
      const [there, rows] = [record, write.values].map((one) => listOf(recordOf(one).values).map(listOf))
      const meant = proof.at === 'end' ? there!.slice(-rows!.length) : there!
      // Where the service has not said which rows are new, the last of them may be those of yesterday.
      const isTold = proof.at === 'start' || write.answer.updates !== undefined
      const isMore = isTold || there!.length >= Number(write.before) + rows!.length
      return (
        isMore &&
        rows!.length > 0 &&
        rows!.every((row, at) => row.every((cell, place) => isCell(cell, meant[at]?.[place])))
      )
    }
    case 'text':
      return saysNow(textOf(fieldValue126(record, 'text')), proof, write)
  }
}

/** People by their login, labels by their name. */
export const entriesIn = (list: unknown): string[] =>
  listOf(list).map((one) => textOf(recordOf(one).login ?? recordOf(one).name ?? one))

function saysNow(now: string, { value, gone }: { value: string; gone?: string }, { values, before }: Write): boolean {
  const [text, earlier] = [textOf(values[value]), textOf(before)]
  if (!text || !now.includes(text)) return false
  if (!gone) return now.length > earlier.length
  const old = textOf(values[gone])
  return text.includes(old) || !earlier.includes(old) || !now.includes(old)
}

/** The sheet works formulas out, and writes numbers and days as its country does. */
function isCell(sent: unknown, shown: unknown): boolean {
  const [one, other] = [sent, shown].map((cell) => textOf(cell).trim())
  const numbers = (text: string) => (text.match(/\d+/g) ?? []).map(Number).sort().join()
  const digits = (text: string) => text.replace(/\D/g, '')
  const isAlike = [numbers, digits].some((of) => of(one!) !== '' && of(one!) === of(other!))
  return one === other || isAlike || (one!.startsWith('=') && other !== '')
}

const isSame = (one: unknown, other: unknown) => textOf(one) !== '' && textOf(one) === textOf(other)

/** A member of what a service has answered, also one inside another. */
export function fieldValue126(record: unknown, field: string): unknown {
  if (field === 'sub_issues_total') {
    const { total } = recordOf(recordOf(record).sub_issues_summary)
    return typeof total === 'number' ? total : undefined
  }
  return field
    .split('.')
    .reduce<unknown>((value, name) => (isRecord(value) && Object.hasOwn(value, name) ? value[name] : undefined), record)
}
