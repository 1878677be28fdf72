/*
 * Reads and fills the AcroForm fields of a PDF by working directly on its map of numbered objects.
 * Listing and filling both parse the bytes, reach the form through the catalog and flatten the
 * field tree into fields with dotted names. Filling then replaces dictionaries in that shared map,
 * adds drawings of the new values and serializes the map from the catalog's number. Because the
 * map changes in place, a step that follows another has to fetch its object from the map again.
 */
import {
  catalogOf,
  type PdfObject,
  parsePdfObjects116,
  type Refusal,
  refersTo,
  refuse,
  serialized,
} from '#files/pdf/objects'
import { dictionaryOf, entriesOf, literalOf, wordsOf } from '#files/pdf/values'
import { largestOf } from '#rules/largest'
import { textOf } from '#rules/text'

type Objects = Map<number, PdfObject>

export interface FormField {
  name: string
  value: string
  /** What it can be set to, where it is no text. */
  choices?: string[]
}

interface Field extends FormField {
  /** It may stand in several places. */
  places: PdfObject[]
  /**
   * Holds the value. Without kids it is also the only entry of places, so both can be the same
   * object.
   */
  own: PdfObject
}

const none = 'This PDF has no form (no AcroForm dictionary).'

function formIn(objects: Objects): { form: PdfObject; fields: Field[]; root: number } | Refusal {
  const catalog = catalogOf(objects)
  if (!catalog) return refuse('No document catalog found.')
  // Only a bare reference such as "7 0 R" matches. Anything else leaves the number undefined,
  // Number makes NaN of it, and the lookup ends in the refusal below.
  const [, number] = /^(\d+)\s+0\s+R$/.exec(entriesOf(catalog.dict).get('AcroForm') ?? '') ?? []
  const form = objects.get(Number(number))
  if (!form) return refuse(none)
  const fields = refersTo(entriesOf(form.dict).get('Fields')).flatMap((number) => fieldsAt(number, objects))
  return { form, fields, root: catalog.num }
}

/** Some programs write the form into the catalog. It is filled in like any other once it is an object of its own. */
function takeOut(objects: Objects): void {
  const catalog = catalogOf(objects)
  const entries = entriesOf(catalog?.dict ?? '')
  const form = entries.get('AcroForm')
  if (!catalog || !form?.startsWith('<<')) return
  // One above the highest number in use, so that no object is overwritten.
  const num = largestOf(objects.keys()) + 1
  objects.set(num, { num, dict: `\n${form}\n`, stream: null })
  objects.set(catalog.num, { ...catalog, dict: dictionaryOf(entries.set('AcroForm', `${num} 0 R`)) })
}

/** A field, or those below it: forms of offices have long families. */
function fieldsAt(number: number, objects: Objects, above = '', seen: ReadonlySet<number> = new Set()): Field[] {
  const own = objects.get(number)
  // The set holds just the numbers on the way down to this one, so a family that refers back to
  // its own ancestor ends here instead of recursing forever.
  if (!own || seen.has(number)) return []
  const entries = entriesOf(own.dict)
  // Below "person" a field called "name" becomes "person.name". One without a /T goes by the name
  // from above.
  const name = [above, wordsOf(entries.get('T') ?? '')].filter(Boolean).join('.')
  const kids = refersTo(entries.get('Kids')).flatMap((kid) => objects.get(kid) ?? [])
  const named = kids.filter(({ dict }) => entriesOf(dict).has('T'))
  // Kids with a /T are fields of their own; kids without one are merely places where this field is
  // shown.
  if (named.length > 0) return named.flatMap(({ num }) => fieldsAt(num, objects, name, new Set([...seen, number])))
  const places = kids.length > 0 ? kids : [own]
  const choices = entries.get('FT') === '/Btn' ? statesOf(places) : []
  // Strings in round or angle brackets are decoded below, while a name such as /Yes just loses its
  // slash.
  const value = entries.get('V') ?? ''
  return name
    ? [
        {
          name,
          value: /^[(<]/.test(value) ? wordsOf(value) : value.replace(/^\//, ''),
          places,
          own,
          ...(choices.length > 0 && { choices }),
        },
      ]
    : []
}

/** A box that can be ticked draws each of its states itself. */
function statesOf(places: readonly PdfObject[]): string[] {
  const states = places.flatMap(({ dict }) => {
    const drawn = entriesOf(entriesOf(dict).get('AP') ?? '').get('N') ?? ''
    return [...entriesOf(drawn).keys()].filter((state) => state !== 'Off')
  })
  // Places often share a state. Counting it once lets stateFor recognise a box that has a single
  // choice.
  return [...new Set(states)]
}

/** What a form asks for, and what stands there already. */
export function listForm(file: Uint8Array): FormField[] {
  const read = parsePdfObjects116(file)
  if (read.ok) takeOut(read.objects)
  const found = read.ok ? formIn(read.objects) : null
  // An unreadable file and one without a form both give an empty list, so callers can't tell them
  // apart.
  if (!found || 'error' in found) return []
  return found.fields.map(({ name, value, choices }) => ({ name, value, ...(choices && { choices }) }))
}

export interface Filled {
  ok: true
  bytes: Uint8Array<ArrayBuffer>
  filled: string[]
  missing: string[]
}

/** As callers from outside know it: it refuses a form that stands in the catalog. */
export function fillForm116(file: Uint8Array, values?: Readonly<Record<string, unknown>>): Filled | Refusal {
  const read = parsePdfObjects116(file)
  return read.ok ? filledIn(read.objects, values) : read
}

export function fillForm(file: Uint8Array, values: Readonly<Record<string, unknown>>): Filled | Refusal {
  const read = parsePdfObjects116(file)
  if (!read.ok) return read
  // Has to come before filledIn, since formIn follows nothing but references.
  takeOut(read.objects)
  return filledIn(read.objects, values)
}

function filledIn(objects: Objects, values: Readonly<Record<string, unknown>> = {}): Filled | Refusal {
  const found = formIn(objects)
  if ('error' in found) return found
  const { form, fields, root } = found
  const [filled, missing]: [string[], string[]] = [[], []]
  for (const [name, value] of Object.entries(values)) {
    // Where fields share a name, the last one is filled.
    const field = fields.findLast((one) => one.name === name)
    if (field && fill(field, textOf(value), objects)) filled.push(name)
    else missing.push(name)
  }
  // Asks viewers to draw the values themselves, which covers the fields that drawingOf leaves
  // without a drawing.
  const entries = entriesOf(objects.get(form.num)!.dict).set('NeedAppearances', 'true')
  objects.set(form.num, { ...form, dict: dictionaryOf(entries) })
  return { ok: true, bytes: serialized(objects, root), filled, missing }
}

function fill({ own, places, choices }: Field, value: string, objects: Objects): boolean {
  const set = (object: PdfObject, more: Record<string, string | null>) => {
    // Starts from what the map holds now. If own is also a place, its old dictionary would undo
    // the /V that was set just before.
    const entries = entriesOf(objects.get(object.num)!.dict)
    for (const [key, text] of Object.entries(more)) {
      if (text === null) entries.delete(key)
      else entries.set(key, text)
    }
    objects.set(object.num, { ...object, dict: dictionaryOf(entries) })
  }
  if (choices) {
    const state = stateFor(value, choices)
    if (!state) return false
    set(own, { V: `/${state}` })
    for (const place of places) {
      // With places that draw "1" and "2", choosing "2" turns the first /Off and the second to /2.
      // For "Off" no place matches, so all are cleared.
      const isIts = statesOf([objects.get(place.num)!]).includes(state)
      set(place, { AS: isIts ? `/${state}` : '/Off' })
    }
    return true
  }
  set(own, { V: literalOf(value) })
  for (const place of places) {
    const drawn = drawingOf(objects.get(place.num)!, value, objects)
    // Without a new drawing the old one is removed, as it would go on showing the previous value.
    set(place, { AP: drawn ? `<< /N ${drawn} 0 R >>` : null })
  }
  return true
}

/** Whatever stands for "yes" ticks a single box. Of several, one has to be named, and that may be the one called "No". */
function stateFor(value: string, choices: readonly string[]): string | null {
  // Gives the form's own spelling, since PDF names are case-sensitive: "yes" finds "Yes".
  const named = choices.find((choice) => choice.toLowerCase() === value.toLowerCase())
  if (named) return named
  if (/^(?:|off|no|false|0)$/i.test(value)) return 'Off'
  return choices.length === 1 ? choices[0]! : null
}

/** Some readers draw no value themselves. Letters beyond Western ones are left to those that do. */
function drawingOf({ dict }: PdfObject, value: string, objects: Objects): number | null {
  const [left = 0, bottom = 0, right = 0, top = 0] = (
    entriesOf(dict)
      .get('Rect')
      ?.match(/-?[\d.]+/g) ?? []
  ).map(Number)
  const [width, height] = [Math.abs(right - left), Math.abs(top - bottom)]
  if (!width || !height || /[^\0-\xFF]/.test(value)) return null
  const lines = value.split(/\r\n?|\n/)
  // Takes half the size as the width of a letter. Ten letters in a field of 100 by 20 would allow
  // 14 by height and 20 by width, so the cap of 12 holds.
  const size = Math.max(
    4,
    Math.min(12, (height / lines.length) * 0.7, width / (Math.max(...lines.map(({ length }) => length), 1) * 0.5)),
  )
  // Several lines start at the top, a single one is centred: with height 20 and size 12 its
  // baseline is at 6.4.
  const first = lines.length > 1 ? height - size - 2 : (height - size) / 2 + size * 0.2
  const shown = lines.map((line) => `${literalOf(line)} Tj 0 -${(size * 1.2).toFixed(1)} Td`).join(' ')
  const stream = `/Tx BMC q BT /F ${size.toFixed(1)} Tf 0 g 2 ${first.toFixed(1)} Td ${shown} ET Q EMC`
  const font = '<< /F << /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >> >>'
  const num = largestOf(objects.keys()) + 1
  objects.set(num, {
    num,
    stream,
    dict: `\n<< /Type /XObject /Subtype /Form /BBox [0 0 ${width} ${height}] /Resources << /Font ${font} >> /Length ${stream.length} >>\n`,
  })
  return num
}
