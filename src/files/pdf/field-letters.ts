import { jsPDF } from 'jspdf'
import { Letters } from '#documents/pdf/letters'
import { linesOf, widthOf } from '#documents/pdf/lines'
import { contentOf, type PdfObject, pagesOf, parsePdfObjects116, refersTo } from '#documents/pdf/objects'
import { dictionaryOf, endOfValue, entriesOf, wordsOf } from '#documents/pdf/values'
import { bytesOfLetters, lettersOf } from '#rules/media/base64'

/** A text that was put into a field. */
export interface FieldText {
  /** Of the object that shows it. */
  num: number
  text: string
  width: number
  height: number
  isMultiline: boolean
}

interface Shown extends FieldText {
  /** The object as it stands in the file. */
  entries: Map<string, string>
}

/**
 * The reader leaves a field undrawn where the form's own font lacks a letter, and most viewers then leave out that letter:
 * "Petrović" becomes "Petrovi". Such fields are drawn here, with a font that has it and comes along. All else in the file stays as it
 * is. Null where it can't be done, as in a file with a lock.
 */
export async function withAllLetters(
  file: Uint8Array<ArrayBuffer>,
  fields: readonly FieldText[],
): Promise<Uint8Array<ArrayBuffer> | null> {
  const text = lettersOf(file)
  const undrawn = fields.flatMap((field): Shown[] => {
    const entries = objectIn(text, field.num)
    return !field.text || !entries || entries.has('AP') ? [] : [{ ...field, entries }]
  })
  if (undrawn.length === 0) return file
  const end = endIn(text)
  if (!end || end.entries.has('Encrypt')) return null
  const drawn = await drawnFields(undrawn, Number(end.entries.get('Size')))
  if (!drawn) return null
  // Else viewers would draw it anew, without those letters.
  for (const [, num] of text.matchAll(/\n(\d+) 0 obj\s*<<(?:(?!endobj)[\s\S])*\/NeedAppearances true/g)) {
    const form = objectIn(text, Number(num))
    if (form?.has('NeedAppearances'))
      drawn.push({ num: Number(num), dict: dictionaryOf(form.set('NeedAppearances', 'false')), stream: null })
  }
  return bytesOfLetters(text + addition(text, drawn, end))
}

/** The newest of that number. */
function objectIn(text: string, num: number): Map<string, string> | null {
  const at = text.lastIndexOf(`\n${num} 0 obj`)
  const start = at < 0 ? -1 : text.indexOf('<<', at)
  return start < 0 ? null : entriesOf(text.slice(start, endOfValue(text, start)))
}

interface End {
  entries: Map<string, string>
  /** Where its list of objects stands, and whether that is packed. */
  list: number
  isStream: boolean
}

function endIn(text: string): End | null {
  const list = Number(/startxref\s+(\d+)\s+%%EOF\s*$/.exec(text.slice(-200))?.[1] ?? Number.NaN)
  if (!Number.isFinite(list)) return null
  const isStream = !text.startsWith('xref', list)
  const start = text.indexOf('<<', isStream ? list : text.indexOf('trailer', list))
  const entries = entriesOf(text.slice(start, endOfValue(text, start)))
  return entries.has('Root') && Number(entries.get('Size')) > 0 ? { entries, list, isStream } : null
}

const margin = 2
const usualSize = 12

/** The fields with what they look like, and all that this needs, numbered from `next`. */
async function drawnFields(fields: readonly Shown[], next: number): Promise<PdfObject[] | null> {
  const formatOf = ({ width, height }: FieldText): [number, number] => [width, height]
  const turnOf = ({ width, height }: FieldText) => (width > height ? 'landscape' : 'portrait')
  const [first] = fields as [Shown]
  const doc = new jsPDF({
    unit: 'pt',
    format: formatOf(first),
    orientation: turnOf(first),
    putOnlyUsedFonts: true,
    compress: true,
  })
  const letters = await Letters.for(doc, fields.map(({ text }) => text).join(''), [])
  if (!letters) return null
  for (const field of fields) {
    if (field !== first) doc.addPage(formatOf(field), turnOf(field))
    await write(field, letters)
  }
  const read = parsePdfObjects116(new Uint8Array(doc.output('arraybuffer')))
  if (!read.ok) return null
  const { objects } = read
  const pages = pagesOf(objects)
  const [resources = 0] = refersTo(entriesOf(pages[0]!.dict).get('Resources'))
  const numbers = new Map<number, number>()
  const take = (num: number) => {
    if (numbers.has(num)) return
    numbers.set(num, next + numbers.size)
    for (const other of refersTo(objects.get(num)?.dict)) take(other)
  }
  take(resources)
  const renumbered = (dict: string) => dict.replace(/(\d+) 0 R\b/g, (_, num) => `${numbers.get(Number(num))} 0 R`)
  const own = Array.from(numbers, ([old, num]): PdfObject => {
    const { dict, stream } = objects.get(old)!
    return { num, dict: renumbered(dict), stream }
  })
  const looks = fields.flatMap((field, place): PdfObject[] => {
    const num = next + numbers.size + place
    const contents = refersTo(entriesOf(pages[place]!.dict).get('Contents'))
    const drawing = contents.map((one) => contentOf(objects.get(one)!) ?? '').join('\n')
    const stream = `/Tx BMC q\n${drawing}\nQ EMC`
    const box = `[0 0 ${field.width} ${field.height}]`
    const dict = `\n<< /Type /XObject /Subtype /Form /BBox ${box} /Resources ${numbers.get(resources)} 0 R /Length ${stream.length} >>\n`
    return [
      { num, dict, stream },
      { num: field.num, dict: dictionaryOf(field.entries.set('AP', `<< /N ${num} 0 R >>`)), stream: null },
    ]
  })
  return [...own, ...looks]
}

/** As large as the form wants it, or as there is room for it. */
async function write({ text, width, height, isMultiline, entries }: Shown, letters: Letters): Promise<void> {
  const wanted = Number(/([\d.]+)\s+Tf/.exec(wordsOf(entries.get('DA') ?? ''))?.[1] ?? 0)
  const room = width - 2 * margin
  const linesAt = (size: number) => linesOf([{ text }], size, isMultiline ? room : Number.POSITIVE_INFINITY, letters)
  let size = wanted || Math.min(usualSize, height * 0.7)
  const fits = () => {
    const lines = linesAt(size)
    return lines.every((line) => widthOf(line) <= room) && lines.length * size * 1.2 <= height + size * 0.4
  }
  while (!wanted && size > 4 && !fits()) size -= 0.5
  const lines = linesAt(size)
  for (const [place, line] of lines.entries()) {
    let x = margin
    const y = isMultiline ? margin + size + place * size * 1.2 : height / 2 + size * 0.35
    for (const { text, by, width } of line) {
      await letters.write(text, by, { x, y }, size, {}, '#000000')
      x += width
    }
  }
}

/** What comes behind a PDF when objects are added or changed: its list has to be of the same kind as the one before. */
function addition(text: string, objects: readonly PdfObject[], { entries, list, isStream }: End): string {
  const size = Math.max(Number(entries.get('Size')), ...objects.map(({ num }) => num + 1))
  let written = text.endsWith('\n') ? '' : '\n'
  const places = new Map<number, number>()
  const add = ({ num, dict, stream }: PdfObject) => {
    places.set(num, text.length + written.length)
    written += `${num} 0 obj${dict}${stream === null ? '' : `stream\n${stream}\nendstream`}\nendobj\n`
  }
  for (const object of objects) add(object)
  const kept = ['Root', 'Info', 'ID'].flatMap((key) => (entries.has(key) ? [[key, entries.get(key)!] as const] : []))
  const known = new Map([...kept, ['Prev', String(list)], ['Size', String(isStream ? size + 1 : size)]])
  const start = text.length + written.length
  if (isStream) places.set(size, start)
  const rows = [...places].sort(([one], [other]) => one - other)
  if (isStream) {
    const stream = rows
      .map(([, at]) => String.fromCharCode(1, at >>> 24, (at >>> 16) & 255, (at >>> 8) & 255, at & 255, 0, 0))
      .join('')
    known
      .set('Type', '/XRef')
      .set('W', '[1 4 2]')
      .set('Index', `[${rows.map(([num]) => `${num} 1`).join(' ')}]`)
    add({ num: size, dict: dictionaryOf(known.set('Length', String(stream.length))), stream })
  } else {
    const table = rows.map(([num, at]) => `${num} 1\n${String(at).padStart(10, '0')} 00000 n \n`)
    written += `xref\n${table.join('')}trailer${dictionaryOf(known)}`
  }
  return `${written}startxref\n${start}\n%%EOF\n`
}
