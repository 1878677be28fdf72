/*
 * Turns a description of a document, given as a list of blocks, into the bytes of a .docx package.
 * compileDocument116 refuses a wrong extension first, then a wrong spec, and only then looks for a
 * packer, so nothing is laid out for input that fails. The blocks go through one Body, whose
 * parts() gives the files of the package and whose counts end up in the result. Refusals come back
 * as ok: false with a text, not as exceptions.
 */
import { noZip, ownZip, writePackage, type Zip } from '#documents/office/office-package'
import { type ImageEntry, picturesOf } from '#documents/office/pictures'
import { Body } from '#documents/office/word-body'
import { isWellFormed } from '#documents/office/xml-check'
import { isRecord } from '#rules/record'
import { textOf } from '#rules/text'

/**
 * Which fields matter depends on type: kinds holds what each one can't do without.
 */
export interface Block {
  type?: unknown
  text?: unknown
  level?: unknown
  items?: unknown
  rows?: unknown
  name?: unknown
  width?: unknown
  height?: unknown
  caption?: unknown
  /** What a picture shows, for those who can't see it. */
  said?: unknown
  /** Of a paragraph: "title", "quote" or "code". */
  look?: unknown
  /** Of a table: false when its first row is one like the others. */
  headerRow?: unknown
  revision?: { type?: unknown; author?: unknown; date?: unknown }
  comment?: { text?: unknown; author?: unknown; date?: unknown }
}

/** What a model writes in place of the document. */
export interface DocumentSpec {
  title?: unknown
  blocks?: readonly Block[]
  images?: readonly ImageEntry[]
  /** Such as "de-DE". */
  language?: unknown
  /** Whose comments and changes they are. */
  author?: unknown
  /** "a4" or "letter". */
  paper?: unknown
}

export type DocumentResult =
  | {
      ok: true
      bytes: Uint8Array
      base64: string
      blocks: number
      images: number
      revisions: number
      comments: number
      /**
       * Told beside the bytes: false here doesn't turn ok to false.
       */
      wellFormed: boolean
    }
  | { ok: false; error: string; issues?: string[] }

const refusals: Readonly<Record<string, string>> = {
  '.doc':
    'A .doc file is a binary OLE compound document — no writer in this system can produce one. Ask for .docx instead, or open the text in an external editor and save it as .doc there.',
  '.docm':
    'A .docm file carries macros, and compiling it here would silently strip them. Open the document in an external editor that keeps macros and save it as .docm there.',
}

export function guardExtension116(extension: string): { ok: true } | { ok: false; error: string } {
  // Lowercased for the comparison alone, so ".DOCX" passes and an unknown ending is quoted back as
  // it was given. The dot belongs to it: "docx" is refused.
  const ending = extension.toLowerCase()
  if (ending === '.docx') return { ok: true }
  return { ok: false, error: refusals[ending] ?? `Unknown document extension "${extension}".` }
}

/**
 * Whatever is no array counts as empty too, so a string in items or rows is refused.
 */
const isEmptyList = (value: unknown) => !Array.isArray(value) || value.length === 0
const isBlank = (value: unknown) => !textOf(value).trim()

/**
 * An entry gives the rest of a sentence that validateSpec116 begins with "Block 2", or false when
 * nothing is wrong.
 */
const kinds: Readonly<Record<string, (block: Block, names: ReadonlySet<string>) => string | false>> = {
  heading: ({ text }) => isBlank(text) && '(heading) has no text.',
  paragraph: ({ text }) => isBlank(text) && '(paragraph) has no text.',
  list: ({ items }) => isEmptyList(items) && '(list) has no items.',
  table: ({ rows }) => isEmptyList(rows) && '(table) has no rows.',
  image: ({ name }, names) =>
    !names.has(String(name)) && `(image) names media "${String(name)}" that is not in spec.images.`,
}

export function validateSpec116(spec: unknown): { ok: boolean; issues: string[] } {
  if (!isRecord(spec) && !Array.isArray(spec)) return { ok: false, issues: ['The document spec is not an object.'] }
  const { blocks, images } = spec as DocumentSpec
  // Empty names are dropped, so an image block with an empty name matches nothing.
  const names = new Set((images ?? []).map((image) => textOf(image?.name)).filter(Boolean))
  const issues = isEmptyList(blocks)
    ? ['The spec has no content blocks.']
    : blocks!.flatMap((block, place) => issuesOf(block, names).map((issue) => `Block ${place + 1} ${issue}`))
  return { ok: issues.length === 0, issues }
}

function issuesOf(block: Block | null, names: ReadonlySet<string>): string[] {
  if (typeof block !== 'object' || !block) return ['is not an object.']
  const { type, level, revision, comment } = block
  // Own keys only: a type such as "toString" would otherwise find what objects inherit and pass
  // for a kind.
  const kind = Object.hasOwn(kinds, String(type)) ? kinds[String(type)]! : null
  // A heading may leave its level out. Otherwise Number() decides: "2" passes, null becomes 0 and
  // fails, and "big" becomes NaN, which fails because the range test is negated as a whole.
  const isHeading = type === 'heading' && level !== undefined
  return [
    kind ? kind(block, names) : `has unknown type "${String(type)}".`,
    isHeading && !(Number(level) >= 1 && Number(level) <= 3) && 'heading level must be 1–3.',
    revision && revision.type !== 'ins' && revision.type !== 'del' && 'revision type must be "ins" or "del".',
    comment && isBlank(comment.text) && 'comment has no text.',
  ].filter((issue) => typeof issue === 'string')
}

/** Makes a Word document of its description. */
export async function compileDocument116(
  spec: DocumentSpec,
  zip?: Zip | null,
  extension: string = '.docx',
): Promise<DocumentResult> {
  // An empty extension counts as .docx as well, not just one left out.
  const guarded = guardExtension116(extension || '.docx')
  if (!guarded.ok) return guarded
  const { ok, issues } = validateSpec116(spec)
  if (!ok) return { ok, error: `Document spec invalid: ${issues.join(' ')}`, issues }
  const packer = zip ?? (await ownZip())
  if (!packer) return { ok: false, error: noZip }

  const body = new Body(spec, picturesOf(spec.images ?? []))
  const parts = body.parts()
  const written = await writePackage(packer, 'word/document.xml', textOf(spec.title) || 'Document', parts)
  // blocks is surely an array here, as validateSpec116 refuses the spec otherwise. Parts that are
  // bytes and not XML skip the tag check.
  return {
    ok: true,
    ...written,
    blocks: spec.blocks!.length,
    images: body.pictures.size,
    revisions: body.revisions,
    comments: body.comments.length,
    wellFormed: parts.every(({ content }) => content instanceof Uint8Array || isWellFormed(content.text)),
  }
}
