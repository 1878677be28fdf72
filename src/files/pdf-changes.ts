/*
 * Asks a model what is to be done with a PDF, and does it. The page count and the form fields are
 * found first, since the rules, the text shown to the model and the reader of its reply are all
 * made from them. That reader turns the reply into a Change, which leads either to keeping pages
 * or to filling in fields. Null comes back for "text", and also where a step gives nothing that
 * can be used.
 */
import { atDesk } from '#files/desk/call'
import { converse, type EditOrder } from '#files/edit-model'
import type { FormField } from '#files/pdf/form'
import { filesSays } from '#files/says'

const longestForm = 12_000

type Change = { pages: number[] } | { fields: Record<string, string> } | 'text'

/**
 * What can be done to a PDF without writing it anew: some of its pages stay, or its form is filled in. Null when it is the
 * text that is to change.
 */
export async function changePages(
  file: Blob,
  order: EditOrder,
): Promise<{ bytes: Uint8Array<ArrayBuffer>; told: string } | null> {
  const words = filesSays(order.chat)
  const name = `**${order.name}**`
  const stop = { signal: order.generation?.controller.signal }
  const { count, form } = await atDesk('partsOfPdf', [file], stop)
  // A single page without a form leaves nothing to take out or fill in, so the model isn't asked.
  if (count < 2 && form.length === 0) return null
  const edited = await converse<Change>(order, {
    rules: rulesFor(form),
    shown: shownOf(count, form),
    read: readerOf(count, form),
  })
  if (!edited.ok || edited.edits === 'text') return null
  if ('pages' in edited.edits) {
    const kept = await atDesk('keepPages', [file, edited.edits.pages], stop)
    return kept.ok
      ? { bytes: kept.bytes, told: `${words('edit.pages', { name, pages: edited.edits.pages, count })} ` }
      : null
  }
  const { fields } = edited.edits
  const made = await atDesk('fillForm', [file, fields], stop)
  // A form in which no field took its value counts as no change, even if the call itself went
  // well.
  if (!made.ok || made.filled.length === 0) return null
  // An emptied field has '' as its value, for which the words for a blank are told.
  const lines = made.filled.map((name) => `- ${name}: ${fields[name] || words('edit.blank')}`)
  const missing = made.missing.join(', ')
  const left = missing && `${words('edit.noChoice', { fields: missing })}\n\n`
  return { bytes: made.bytes, told: `${words('edit.filled', { name })}\n\n${lines.join('\n')}\n\n${left}` }
}

const rulesFor = (form: readonly FormField[]) => `Answer with one of these, and with nothing else:
pages 2-5, 8
${form.length > 0 ? 'Name of a field = what is to stand there\n' : ''}text
The first names the pages that are to stay, in their order.${form.length > 0 ? ' The second fills in the form, a line for each field that the user has given something for.' : ''} "text" stands for every other change.`

/**
 * Only the list of fields is cut to longestForm; the sentence with the page count always stays
 * whole.
 */
function shownOf(count: number, form: readonly FormField[]): string {
  const fields = form.map(
    ({ name, value, choices }) => `${name} = ${value}${choices ? ` (one of: ${choices.join(', ')}, Off)` : ''}`,
  )
  const told = `A PDF with ${count} ${count === 1 ? 'page' : 'pages'}.`
  return fields.length > 0 ? `${told} Its form:\n${fields.join('\n').slice(0, longestForm)}` : told
}

/**
 * The first line that names an existing page decides at once, and fields gathered before it are
 * dropped. Otherwise the fields count, and "text" only where there are none.
 */
const readerOf =
  (count: number, form: readonly FormField[]) =>
  (reply: string): Change | null => {
    // Looked up in small letters, but kept as the form spells them, since fillForm gets these
    // names as its keys.
    const names = new Map(form.map(({ name }) => [name.toLowerCase(), name]))
    const fields: Record<string, string> = {}
    for (const line of reply.split('\n')) {
      const [, ranges] = /^\W*pages?\s*:?\s*([\d\s,–-]+)\W*$/i.exec(line) ?? []
      // With 5 pages, "pages 4-7" leaves 4 and 5. If nothing is left, the line is read on as a
      // possible field.
      const pages = ranges ? numbersIn(ranges).filter((page) => page >= 1 && page <= count) : []
      if (pages.length > 0) return { pages }
      const place = line.indexOf('=')
      const name = names.get(
        line
          .slice(0, place)
          .replace(/^[\s*`-]+|[\s*`]+$/g, '')
          .toLowerCase(),
      )
      // Without "=" the place is -1 and the slice above is meaningless, which this check catches.
      // A later line for the same field replaces the earlier one.
      if (place > 0 && name) fields[name] = line.slice(place + 1).trim()
    }
    if (Object.keys(fields).length > 0) return { fields }
    return /^\W*text\b/im.test(reply) ? 'text' : null
  }

/**
 * "2-3, 5" gives 2, 3, 5, and "5-3" gives 5, 4, 3, since the sign of the difference is the
 * direction. A single number has the sign 0 and the length 1. The cap keeps a huge range from
 * filling the memory before the caller drops pages that don't exist.
 */
function numbersIn(ranges: string): number[] {
  return Array.from(ranges.matchAll(/(\d+)(?:\s*[–-]\s*(\d+))?/g)).flatMap(([, first, last]) => {
    const [from, to] = [Number(first), Number(last ?? first)]
    return Array.from(
      { length: Math.min(Math.abs(to - from) + 1, 10_000) },
      (_, step) => from + Math.sign(to - from) * step,
    )
  })
}
