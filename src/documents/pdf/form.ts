import {
  catalogOf,
  type PdfObject,
  parsePdfObjects116,
  type Refusal,
  refersTo,
  refuse,
  serialized,
} from '#documents/pdf/objects'
import { dictionaryOf, entriesOf, literalOf, wordsOf } from '#documents/pdf/values'
import { textOf } from '#rules/text'

type Objects = Map<number, PdfObject>

const none = 'This PDF has no form (no AcroForm dictionary).'

interface Form {
  root: number
  form: PdfObject
  /** By their names. */
  fields: [name: string, field: PdfObject][]
}

function formIn(objects: Objects): Form | Refusal {
  const catalog = catalogOf(objects)
  if (!catalog) return refuse('No document catalog found.')
  const [, number] = /^(\d+)\s+0\s+R$/.exec(entriesOf(catalog.dict).get('AcroForm') ?? '') ?? []
  const form = objects.get(Number(number))
  if (!form) return refuse(none)
  const fields = refersTo(entriesOf(form.dict).get('Fields')).flatMap((field) => objects.get(field) ?? [])
  return {
    root: catalog.num,
    form,
    fields: fields.map((field) => [wordsOf(entriesOf(field.dict).get('T') ?? ''), field]),
  }
}

export interface Filled {
  ok: true
  bytes: Uint8Array<ArrayBuffer>
  filled: string[]
  missing: string[]
}

/** As callers from outside know it: it sets texts, and leaves it to the reader of the file to draw them. */
export function fillForm116(file: Uint8Array, values: Readonly<Record<string, unknown>> = {}): Filled | Refusal {
  const read = parsePdfObjects116(file)
  if (!read.ok) return read
  const { objects } = read
  const found = formIn(objects)
  if ('error' in found) return found
  const { form, fields, root } = found
  const [filled, missing]: [string[], string[]] = [[], []]
  for (const [name, value] of Object.entries(values)) {
    const field = fields.findLast(([own]) => own === name)?.[1]
    const entries = entriesOf(field?.dict ?? '')
    if (!field || entries.get('FT') === '/Btn') missing.push(name)
    else {
      // A list also keeps the place of what was chosen before.
      for (const old of ['AP', 'I']) entries.delete(old)
      objects.set(field.num, { ...field, dict: dictionaryOf(entries.set('V', literalOf(textOf(value)))) })
      filled.push(name)
    }
  }
  const drawn = entriesOf(form.dict).set('NeedAppearances', 'true')
  objects.set(form.num, { ...form, dict: dictionaryOf(drawn) })
  return { ok: true, bytes: serialized(objects, root), filled, missing }
}

/** Two fields of one name are one: whoever fills in the first copy of a form would fill in the second as well. */
export function withDistinctFields(file: Uint8Array<ArrayBuffer>): Uint8Array<ArrayBuffer> {
  const read = parsePdfObjects116(file)
  const found = read.ok ? formIn(read.objects) : null
  if (!read.ok || !found || 'error' in found) return file
  const names = new Set<string>()
  let hasTwins = false
  for (const [name, field] of found.fields) {
    let own = name
    for (let count = 2; names.has(own); count += 1) own = `${name} ${count}`
    names.add(own)
    if (own === name) continue
    hasTwins = true
    const entries = entriesOf(field.dict).set('T', literalOf(own))
    read.objects.set(field.num, { ...field, dict: dictionaryOf(entries) })
  }
  return hasTwins ? serialized(read.objects, found.root) : file
}
