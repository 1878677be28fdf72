/*
 * Turns a user's request about a PDF into new files, or tells the caller that its text has to be
 * rewritten instead. The file is first opened, with a password where it needs one, and the model
 * is asked what to do unless that is plain beforehand. The reply is read into a single `Change`,
 * which is checked against what the PDF's owner forbids before the desk carries it out. What was
 * opened travels along with its password and its stop signal, so that later steps can open the
 * file again. Whatever can't be done ends in a `Refusal` with words for the user.
 */
import { converse, type EditOrder } from '#files/changes/ask-model'
import { Refusal } from '#files/changes/refusal'
import { unseenToo } from '#files/changes/tell-changes'
import { atDesk } from '#files/desk/call'
import type { Deed, FormField, PdfParts } from '#files/pdf/forms-and-pages'
import { unseenInPdf } from '#files/pdf/text-of-pdf'
import { passwordFor } from '#files/pdf-password'
import { filesSays } from '#files/says'
import { asksToTurn } from '#rules/asks/photo-asks'
import { literal } from '#rules/language/literal'
import { shorten } from '#rules/text'

/**
 * In characters, for the list of fields only: the page beginnings are not cut by it.
 */
const longestForm = 12_000
const longestLabel = 200
/** Where a field stands in several places, each of them is told. */
const shownName = ({ label, name }: FormField) =>
  literal(
    (label || name)
      .split(' / ')
      .map((one) => shorten(one, longestLabel))
      .join(' / '),
  )
/** A list of all countries would push the other fields out of sight. */
const mostChoices = 40
/**
 * Lines about fields that were filled before. With 15 of them, 12 are listed and "… (+3)" follows.
 */
const mostTold = 12

/** Each part becomes a file. */
interface Arranged {
  /**
   * Page numbers count from 1, in the order in which the new file has them.
   */
  parts: number[][]
  /**
   * From page number to degrees clockwise, for pages of the original file.
   */
  turns: Record<number, number>
}

type Change = Arranged | { fields: Record<string, string> } | 'text' | 'no'

export interface ChangedPdf {
  bytes: Uint8Array<ArrayBuffer>
  told: string
  name: string
}

/**
 * What can be done to a PDF without writing it anew: some of its pages stay, or its form is filled in. Else it is the text
 * that is to change, and with it a form would go.
 */
export async function changePages(
  file: Blob,
  order: EditOrder,
): Promise<{ files: ChangedPdf[] } | { hasForm: boolean }> {
  const words = filesSays(order.chat)
  const opened = await unlocked(file, order)
  const { parts, password } = opened
  const { form, forbidden } = parts
  // Can only run once the change is known, since each kind of change needs a permission of its
  // own.
  const check = (deed: Deed) => {
    if (forbidden.includes(deed)) throw new Refusal(words('pdf.owner', { name: order.name }))
  }
  const change = await changeWanted(file, order, opened)
  if (change === 'no') throw new Refusal(words('edit.pagesAlone', { name: order.name }))
  if (change === 'text') {
    // It would come back without its lock.
    if (password) throw new Refusal(words('pdf.closed', { name: order.name }))
    check('rewrite')
    // No file is made on this path. The caller learns whether a form would be lost.
    return { hasForm: form.length > 0 }
  }
  if ('parts' in change) {
    check('arrange')
    return { files: await arranged(file, order, opened, change) }
  }
  check('fill')
  return { files: [await filledIn(file, order, opened, change.fields)] }
}

interface Opened {
  parts: PdfParts
  /** Undefined where it has none. */
  password: string | undefined
  stop: { signal: AbortSignal | undefined }
}

/** The user is asked for its password until that opens it. */
async function unlocked(file: Blob, order: EditOrder): Promise<Opened> {
  const stop = { signal: order.generation?.controller.signal }
  let password: string | undefined
  let parts = await atDesk('partsOfPdf', [file], stop)
  // Goes round until the file opens or no password is given. From the second round on,
  // `passwordFor` hears that one was already tried.
  while (parts.obstacle === 'closed') {
    const given = await passwordFor(order.name, password !== undefined)
    if (!given) throw new Refusal(filesSays(order.chat)('pdf.closed', { name: order.name }))
    password = given
    parts = await atDesk('partsOfPdf', [file, password], stop)
  }
  return { parts, password, stop }
}

async function changeWanted(file: Blob, order: EditOrder, { parts, password, stop }: Opened): Promise<Change> {
  const { count, form } = parts
  // A single page without a form leaves nothing to arrange or fill in, so the model is not asked
  // unless the user wants it turned.
  if (count < 2 && form.length === 0 && !asksToTurn(order.request)) return 'text'
  const heads = count > 1 ? await atDesk('headsOfPages', [file, password], stop) : []
  const talk = { rules: rulesFor(form), shown: shownOf(parts, heads), read: readerOf(parts) }
  const edited = await converse<Change>(order, talk)
  if (edited.ok) return edited.edits
  // With a form, falling back to a change of the text would cost the user that form, so the error
  // is told instead.
  if (form.length > 0) throw new Refusal(edited.error)
  return 'text'
}

async function arranged(
  file: Blob,
  order: EditOrder,
  { parts: { count }, password, stop }: Opened,
  { parts, turns }: Arranged,
): Promise<ChangedPdf[]> {
  const words = filesSays(order.chat)
  const turned = Object.keys(turns).map(Number)
  const files: ChangedPdf[] = []
  // One after another: each has a reader of its own, with the whole file in it.
  for (const [place, pages] of parts.entries()) {
    // The number goes before the ending: "report.pdf" becomes "report 1.pdf" and "report 2.pdf".
    // Without an ending it goes last.
    const name = parts.length > 1 ? order.name.replace(/(?=\.\w+$|$)/, ` ${place + 1}`) : order.name
    const bytes = await atDesk('keepPages', [file, pages, password, turns], stop)
    // One failed part refuses the whole order, and the parts made before it are dropped.
    if (!bytes) throw new Refusal(words('edit.notWritten', { name: order.name }))
    const told =
      pages.length === count && turned.length > 0
        ? words('edit.turned', { name: `**${literal(order.name)}**`, pages: turned })
        : words('edit.pages', { name: `**${literal(name)}**`, pages, count })
    files.push({ bytes, told: `${told} `, name })
  }
  return files
}

async function filledIn(
  file: Blob,
  order: EditOrder,
  { parts: { form }, password, stop }: Opened,
  fields: Readonly<Record<string, string>>,
): Promise<ChangedPdf> {
  const words = filesSays(order.chat)
  const made = await atDesk('fillForm', [file, fields, password], stop)
  // Whoever has made the form could speak to its user there, as if this app did.
  const labels = new Map(form.map((field) => [field.name, shownName(field)]))
  // Fields that could not be filled, parted by whether the user can see them, as each kind is told
  // in other words.
  const leftOut = (isUnseen: boolean) =>
    form
      .filter((field) => made.missing.includes(field.name) && Boolean(field.isUnseen) === isUnseen)
      .map((field) => labels.get(field.name)!)
  const [missing, unseen] = [leftOut(false), leftOut(true)]
  const left = [
    missing.length > 0 && words('edit.noFit', { fields: missing }),
    unseen.length > 0 && words('edit.unseen', { fields: unseen }),
  ]
    .filter(Boolean)
    .join('\n\n')
  if (made.filled.length === 0) throw new Refusal(left)
  const lines = made.filled.map((one) => `- ${labels.get(one)}: ${literal(fields[one]!) || words('edit.blank')}`)
  const letters = made.lacksLetters && words('edit.lacksLetters')
  // Reads the filled file, not the one that was given, so that it tells of what the user will get.
  const alsoSays = unseenToo(order, await unseenInPdf(new Blob([made.bytes]), password ?? ''), words)
  const head = words('edit.filled', { name: `**${literal(order.name)}**` })
  const told = [head, lines.join('\n'), filledBefore(form, fields, words), left, letters, alsoSays]
    .filter(Boolean)
    .join('\n\n')
  return { bytes: made.bytes, told: `${told}\n\n`, name: order.name }
}

/** Whoever signs the form agrees to that as well, such as a box that was ticked before they got it. */
function filledBefore(
  form: readonly FormField[],
  fields: Readonly<Record<string, string>>,
  words: ReturnType<typeof filesSays>,
): string {
  // "Off" is how a PDF writes a box that is not ticked, so it does not count as filled.
  const before = form.filter(
    ({ name, value, isUnseen }) => !isUnseen && !(name in fields) && value.trim() && value !== 'Off',
  )
  if (before.length === 0) return ''
  const lines = before.map((field) => `- ${shownName(field)}: ${literal(shorten(field.value, longestLabel))}`)
  const more = lines.length > mostTold ? `\n- … (+${lines.length - mostTold})` : ''
  return `${words('edit.already')}\n\n${lines.slice(0, mostTold).join('\n')}${more}`
}

/**
 * These forms of a line have to match what `readerOf` can parse: change both together. Fields are
 * only offered where there is a form.
 */
const rulesFor = (form: readonly FormField[]) => `Answer with one of these, and with nothing else:
pages 2-5, 8
turn 3, 6 = 90
${form.length > 0 ? 'Name of a field = what is to stand there\n' : ''}text
no
The first names the pages that are to stay, in their order. To part it into several files, write such a line for each. The second turns pages clockwise by 90, 180 or 270 degrees.${form.length > 0 ? ' The third fills in the form, a line for each field that the user has given something for.' : ''} "text" stands for a change of its words, and "no" for what none of these can do, such as a signature or a password.`

/** As a field is shown: "Text17 (Date of birth)". */
const calledOf = ({ name, label }: FormField) => (label && label !== name ? `${name} (${label})` : name)

function shownOf({ count, form }: PdfParts, heads: readonly string[]): string {
  const fields = form.map((field) => {
    const { value, choices = [] } = field
    const shown = choices.slice(0, mostChoices).join(', ') + (choices.length > mostChoices ? ', …' : '')
    return `${calledOf(field)} = ${value}${shown && ` (one of: ${shown}, or nothing)`}`
  })
  const told = `A PDF with ${count} ${count === 1 ? 'page' : 'pages'}.`
  const pages = heads.map((head, place) => `\nPage ${place + 1} begins: ${head || '(no text)'}`).join('')
  // Fields beyond the cut are not shown, yet `readerOf` knows the whole form and still accepts
  // their names.
  return fields.length > 0 ? `${told}${pages}\nIts form:\n${fields.join('\n').slice(0, longestForm)}` : told + pages
}

const readerOf =
  ({ count, form }: PdfParts) =>
  (reply: string): Change | null => {
    // "Name / Owner" can be called by the whole label or by either part.
    const labelsOf = ({ label }: FormField) => [...new Set([label, ...label.split(' / ')])]
    // A label that several fields share names none of them, else a value could land in the wrong
    // one.
    const isOwn = (label: string) => form.filter((field) => labelsOf(field).includes(label)).length === 1
    const called = (field: FormField) => [...labelsOf(field).filter(isOwn), calledOf(field), field.name]
    const names = new Map(form.flatMap((field) => called(field).map((name) => [name.toLowerCase(), field.name])))
    const fields: Record<string, string> = {}
    const parts: number[][] = []
    const turns: Record<number, number> = {}
    // Pages that don't exist are dropped: of "4-8" in a file with 5 pages, 4 and 5 remain.
    const there = (ranges: string) => numbersIn(ranges).filter((page) => page >= 1 && page <= count)
    for (const line of reply.split('\n')) {
      // "turn 3, 6 = 90" sets 90 for pages 3 and 6. Any other line leaves `turned` empty, and the
      // loop below does nothing.
      const [, turned = '', by] =
        /^\W*turn\s+(?:pages?\s+)?([\d\s,–-]+?)\s*[=:]\s*(-?(?:90|180|270))\W*$/i.exec(line) ?? []
      for (const page of there(turned)) turns[page] = Number(by)
      const [, ranges] = /^\W*pages?\s*:?\s*([\d\s,–-]+)\W*$/i.exec(line) ?? []
      const pages = there(ranges ?? '')
      if (pages.length > 0) parts.push(pages)
      const place = line.indexOf('=')
      const name = names.get(
        line
          .slice(0, place)
          .replace(/^[\s*`-]+|[\s*`]+$/g, '')
          .toLowerCase(),
      )
      // Without "=" the place is -1 and the slice above only loses its last letter, so "Names"
      // would pass for "Name" but for this test. An empty value is kept and blanks the field.
      if (place > 0 && name) fields[name] = line.slice(place + 1).trim()
    }
    // Turning alone keeps every page.
    if (parts.length === 0 && Object.keys(turns).length > 0) parts.push(numbersIn(`1-${count}`))
    // Pages win where a reply has field lines too.
    if (parts.length > 0) return { parts, turns }
    if (Object.keys(fields).length > 0) return { fields }
    // "text" may begin any line, but "no" has to be the whole reply. Null means that nothing could
    // be read from it.
    return /^\W*text\b/im.test(reply) ? 'text' : /^\W*no\W*$/i.test(reply) ? 'no' : null
  }

function numbersIn(ranges: string): number[] {
  // "2-5, 8" gives 2, 3, 4, 5, 8, and "5-2" counts down. A single number is a range to itself,
  // with step 0. The cap keeps a huge range from filling the memory.
  return Array.from(ranges.matchAll(/(\d+)(?:\s*[–-]\s*(\d+))?/g)).flatMap(([, first, last]) => {
    const [from, to] = [Number(first), Number(last ?? first)]
    return Array.from(
      { length: Math.min(Math.abs(to - from) + 1, 10_000) },
      (_, step) => from + Math.sign(to - from) * step,
    )
  })
}
