import { catalogOf, contentOf, parsePdfObjects116, refersTo } from '#documents/pdf/objects'
import { entriesOf } from '#documents/pdf/values'
import { isHarmless, passesOn } from '#files/office/harmless-formula'
import { open } from '#files/office/opened'
import { decode } from '#files/office/paragraphs'
import { sitesIn } from '#rules/safety/reach'
import { safely } from '#rules/text'

/**
 * Somebody else's form may send on what was filled in as soon as it is opened, long before its user has decided to send it. Where to, as far as
 * it says so; null for a file that does no such thing. What cells do is told with their names.
 */
export async function sentOnOpening(file: Blob): Promise<string[] | null> {
  const start = await file.slice(0, 5).text()
  const found = start === '%PDF-' ? await inPdf(file) : start.startsWith('PK') ? await inOffice(file) : []
  return found.length > 0 ? [...new Set(found.flatMap(sitesIn))] : null
}

/**
 * Whom a file asks as soon as it is opened, in whatever way. Who has written it with what was entered elsewhere can say that by any address. So
 * whatever names one asks there, unless it is known to wait for a press. Empty for one that it hides.
 */
export async function askedOnOpening(file: Blob): Promise<string[]> {
  if ((await file.slice(0, 2).text()) !== 'PK') {
    const sites = await sentOnOpening(file)
    // Of a locked one, only names can be read.
    if (!sites && !/\/Encrypt\b/.test(await file.text())) return []
    return sites?.length ? sites : ['']
  }
  const { office, textOf } = await opened(file)
  const found = office.paths.flatMap((path) => {
    if (!isPart.test(path) || /vbaProject|macrosheets\/|externalLinks\/|activeX\/|embeddings\//.test(path)) return path
    if (/\.css$/i.test(path)) return textOf(path).match(/(?:url\(|@import)[^;)]*\/\/[^;)]*/gi) ?? []
    if (!/\.(?:xml|rels|vml|x?html?|opf|ncx|svg)$/i.test(path)) return []
    const xml = inOneWay(textOf(path))
    const formulas = Array.from(xml.matchAll(formula), ([, said, inTag = '']) =>
      decode(said ?? inTag.replace(/^\w+:/, '')),
    )
    const fields = Array.from(xml.matchAll(fieldCode), ([, part, whole]) => part ?? ` ${whole}`).join('')
    return [
      ...(query.test(xml) ? [path] : []),
      ...(xml.match(tag) ?? []).flatMap(placesIn),
      ...(/\b(?:INCLUDE(?:PICTURE|TEXT)?|IMPORT|LINK|DDE(?:AUTO)?|DATABASE)\b/.test(fields) ? [fields] : []),
      ...formulas.filter((one) => !isHarmless(one)),
    ]
  })
  return [...new Set(found.flatMap((one) => [...sitesIn(decode(one)), one].slice(0, 1)))]
}
/** What an office program or a reader of books writes. Any other part may be a file of another kind, within this one. */
const isPart =
  /(?:^|\/)(?:mimetype|\.rels|printerSettings\d*\.bin)$|\/$|\.(?:xml|rels|vml|x?html?|opf|ncx|css|svg|png|jpe?g|gif|webp|bmp|tiff?|emf|wmf|[ot]tf|woff2?|odttf|fntdata|psmdcp|rdf|json|txt|mp3|mp4)$/i
const formula = /<(?:\w+:)?(?:f|formula\d?|definedName)\b[^<>]*>([^<]+)|table:formula="([^"]+)/g
const fieldCode = /<\w+:instrText\b[^<>]*>([^<]*)|\w:instr="([^"]*)/g
const tag = /<[\w:]+(?:\s[^<>"]*(?:"[^"]*"[^<>"]*)*)?>/g

/** An attribute may stand in either quotes, and any letter by its number. */
const inOneWay = (xml: string) =>
  xml
    .replace(/<!\[CDATA\[([\s\S]*?)\]\]>/g, (_, text: string) => text.replaceAll('<', '&lt;'))
    .replace(
      /\s{0,20}=\s{0,20}(?:"([^"<]*)"|'([^'<]*)')/g,
      (_, one?: string, other = '') =>
        `="${(one ?? other).replaceAll('"', '&quot;').replace(/&#(?:x([\da-f]+)|(\d+));/gi, plainLetter)}"`,
    )
const plainLetter = (given: string, hex?: string, number?: string) => {
  const letter = String.fromCodePoint(Math.min(0x10ffff, hex ? Number.parseInt(hex, 16) : Number(number)))
  return /["<>&]/.test(letter) ? given : letter
}

/** A link waits for a press, and a name is none, though it looks like an address. Nor is what is said of a picture. */
function placesIn(tag: string): string[] {
  if (/^<(?:text:a|a|\w+:hlink\w*)\s/.test(tag) || /^<(?:\w+:)?Relationship\s.*\/hyperlink"/s.test(tag)) return []
  return Array.from(tag.matchAll(attribute), ([, name = '', value = '']) =>
    ofNames.test(name) || ofForms.test(value) || !place.test(value)
      ? []
      : value.replace(/^.*\\\\(?=[\w-]+\.)/s, 'https://'),
  ).flat()
}
const attribute = /\s([\w:.-]+)="([^"]*)"/g
const ofNames = /^(?:xmlns(?::\w+)?|Type|uri|profile|property|\w+:type|descr|title|alt|name)$/i
const ofForms = /^https?:\/\/(?:schemas\.|www\.w3\.org|purl\.)/
const place = /(?:https?|ftp|file|smb):|^\s*\/\/|\\\\/i
/** What another program has made ready to be got anew, in letters that only it can read */
const query = /<(?:\w+:)?(?:DataMashup|dbPr|olapPr)\b/

/** Its parts may lie anywhere, and some may be written in letters of two bytes. */
async function opened(file: Blob) {
  const { office, text } = await open(file)
  return { office, textOf: (path: string) => safely(() => text(path), '').replaceAll('\0', '') }
}

async function inOffice(file: Blob): Promise<string[]> {
  const { office, textOf } = await opened(file)
  return office.paths.map(textOf).flatMap((part) => {
    // A condition for colours is worked out as well.
    const formulas = Array.from(part.matchAll(/<(?:definedName|formula\d?|xm:f)\b[^<>]*>([^<]*)/g), ([, said = '']) =>
      decode(said),
    )
    const queries = part.match(/<connection\b(?:(?!<\/connection>)[\s\S])*/g) ?? []
    return [
      ...formulas.filter((one) => passesOn(`=${one}`)),
      ...queries.filter((one) => takesCells.test(one)).map(decode),
      ...fieldsIn(part),
    ]
  })
}

/** By a cell that it names, or by whatever its own program does with the workbook as soon as that is opened. */
const takesCells = /<parameter\b|refreshOnLoad="(?:1|true)"[\s\S]*Mashup|Mashup[\s\S]*refreshOnLoad="(?:1|true)"/

/** A picture or a text from elsewhere, whose address another field puts together of what stands there. */
function fieldsIn(xml: string): string[] {
  const found: string[] = []
  let all = ''
  const open: { code: string; isCode: boolean; isMade?: true }[] = []
  for (const [, step, code = ''] of xml.matchAll(
    /<\w+:fldChar\b[^<>]*:fldCharType="(\w+)"|<\w+:instrText\b[^<>]*>([^<]*)/g,
  )) {
    const last = open.at(-1)
    if (step === 'begin') {
      if (last?.isCode) last.isMade = true
      open.push({ code: '', isCode: true })
    } else if (step === 'separate' && last) last.isCode = false
    else if (step === 'end') open.pop()
    else if (last?.isCode) last.code += decode(code)
    if (step && step !== 'begin' && last?.isMade && asks.test(last.code)) found.push(last.code)
    else if (!step && !leads.test(last?.code ?? '')) all += decode(code)
  }
  // The beginning of the address may stand in another field.
  return /https?:|[\\/]{2}/i.test(all) ? found.map((code) => code + all) : []
}
/** Where a link or a list of contents leads, nobody is asked before a press. */
const leads = /^\s*(?:HYPERLINK|PAGEREF|TOC)\b/i
const asks = /^\s*(?:INCLUDE(?:PICTURE|TEXT)?|IMPORT|LINK|DDE\w*|DATABASE)\b/i

async function inPdf(file: Blob): Promise<string[]> {
  const read = parsePdfObjects116(new Uint8Array(await file.arrayBuffer()))
  const catalog = read.ok && catalogOf(read.objects)
  if (!read.ok || !catalog) return []
  const dictOf = (value: string = ''): string[] =>
    value.startsWith('<<') || value.startsWith('[') ? [value] : refersTo(value).map(wholeOf)
  const wholeOf = (number: number) => {
    const object = read.objects.get(number)
    return object ? `${object.dict} ${contentOf(object) ?? ''}` : ''
  }
  const partsOf = (found: string) => (found.startsWith('[') ? refersTo(found).map(wholeOf) : found)
  const entries = entriesOf(catalog.dict)
  const byItself = [
    entries.get('OpenAction'),
    // Of the pages and their fields, which are worked out by themselves.
    ...[...read.objects.values()].map(({ dict }) => (dict.includes('/AA') ? entriesOf(dict).get('AA') : undefined)),
    ...dictOf(entries.get('Names')).map((names) => entriesOf(names).get('JavaScript')),
  ]
  const done = byItself.flatMap(dictOf)
  // What it does may stand in further objects, and what it does next, too.
  for (const deed of done) if (done.length < mostDeeds) done.push(...refersTo(deed).map(wholeOf).filter(isDeed))
  // Forms of the other kind say it in a language of their own.
  const drawn = dictOf(entries.get('AcroForm')).flatMap((form) => dictOf(entriesOf(form).get('XFA')).flatMap(partsOf))
  // Nobody else writes a letter of a name by its number.
  const hidden = [...read.objects.values()].filter(({ dict }) => letterByNumber.test(dict)).map(({ dict }) => dict)
  return [...hidden, ...done.filter((deed) => sends.test(deed)), ...drawn.filter((part) => submits.test(part))]
}
const letterByNumber = /\/[\w-]*#(?:4[1-9a-f]|5[\da]|6[1-9a-f]|7[\da])/i
const mostDeeds = 200
const isDeed = (dict: string) => /\/(?:S|JS|Names|Kids)\b|^(?!\s*<<)/.test(dict)
/** Whoever puts the name of a deed together doesn't want it to be found. */
const sends =
  /\b(?:eval|unescape|fromCharCode)\b|\b(?:this|app|doc)\s*\[|\/S\s*\/(?:SubmitForm|ImportData|Launch)\b|\b(?:submitForm|mail(?:Form|Doc|Msg)|(?:get|launch)URL|SOAP|Net)\b/
const submits = /<event\b[^<>]*activity="(?:\w*[rR]eady|initialize)"(?:(?!<\/event>)[\s\S])*<submit\b[\s\S]*?>/
