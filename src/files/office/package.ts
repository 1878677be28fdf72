import { ArchiveError, bytesOfMember, type Member, openArchive } from '#files/archives/open-archive'
import { elementsOf } from '#files/xml'
import { docxError } from '#rules/media/word-file-errors'

export type OfficeKind = 'docx' | 'pptx' | 'xlsx'

export interface OfficeResult {
  ok: boolean
  text: string
  /** For the user, and in a word for the code; both are empty when it was read. */
  error: string
  errorKind: string
  media65?: string[]
  images65?: { name: string; dataUrl: string }[]
  failedSlides?: number[]
  partial?: boolean
  slideCount65?: number
  /** Of a workbook that tells of some formulas only how they are worked out. */
  hasOpenFormulas?: boolean
  /** Words in it that nobody sees who opens the file. */
  unseen?: string
  /** Rows with numbers that a workbook hides. */
  unseenRows?: string
  /** Something was left out, since its own program doesn't print it either. */
  isPartHidden?: boolean
  /** Somebody has proposed changes, which are read as if they were accepted. */
  hasProposals?: boolean
  stats65?: { sheets: number; rows: number; blankCells: number; errorCells: number }
}

/** Why nothing came out: one of the kinds that `docxError` has a sentence for. */
export class Unreadable extends Error {
  override name = 'Unreadable'
}

export interface OfficePackage {
  /** In the order of the package. */
  paths: readonly string[]
  has(path: string): boolean
  /** What a part holds, bit by bit. Throws for one that isn't there. */
  part(path: string): Iterable<Uint8Array>
  /** All of a part, or null when it is longer than that. */
  bytes(path: string, most: number): Uint8Array | null
}

type Extracted = Partial<OfficeResult> & { text: string }

/** Reads a document of Word, Excel or PowerPoint, all of which are archives of XML files. It never fails. */
export async function readOffice(
  kind: OfficeKind,
  file: File,
  extract: (office: OfficePackage) => Extracted | Promise<Extracted>,
): Promise<OfficeResult> {
  try {
    const found = await extract(await openPackage(kind, file))
    if (!found.text.trim()) throw new Unreadable('empty')
    return { ok: true, error: '', errorKind: '', ...found }
  } catch (error) {
    const errorKind = problemOf(error)
    return { ok: false, text: '', error: sentence(kind, errorKind), errorKind }
  }
}

async function openPackage(kind: OfficeKind, file: File): Promise<OfficePackage> {
  const start = new Uint8Array(await file.slice(0, 4).arrayBuffer())
  // With a password it is wrapped in the form that documents had before.
  if (kind === 'docx' && [0xd0, 0xcf, 0x11, 0xe0].every((byte, place) => start[place] === byte)) {
    throw new Unreadable('encrypted')
  }
  const archive = await openArchive(file)
  const members = new Map(archive.members.map((member) => [member.name, member]))
  const find = (path: string): Member => {
    const member = members.get(path)
    if (!member) throw new Unreadable('no-document')
    return member
  }
  return {
    paths: [...members.keys()],
    has: (path) => members.has(path),
    part: (path) => archive.unpack(find(path)),
    bytes: (path, most) => bytesOfMember(archive, find(path), most),
  }
}

/** A part that can't be read is left out, but not one that is there to fill the memory. */
export function isBeyondMeasure(error: unknown): boolean {
  return error instanceof ArchiveError && error.problem === 'too large'
}

function problemOf(error: unknown): string {
  if (error instanceof Unreadable) return error.message
  if (!(error instanceof ArchiveError)) return 'bad-zip'
  return error.problem === 'too large' ? 'oversized' : error.problem === 'no reader' ? 'jszip-missing' : 'bad-zip'
}

const names = { pptx: 'presentation', xlsx: 'spreadsheet' } as const

function sentence(kind: OfficeKind, problem: string): string {
  if (kind === 'docx') return docxError(problem)
  if (problem === 'oversized') return docxError(problem).replace('Word file', names[kind])
  return `I could not read that ${names[kind]} just now.`
}

/**
 * Slides and sheets stand in the order of the main part, which names them by its relationships. Null when these tell
 * nothing: the files are then taken by their numbers.
 */
export function officeOrderedParts20(
  office: OfficePackage,
  main: string,
  element: string,
  naming?: string,
): { name: string; path: string; isHidden: boolean }[] | null {
  if (!office.has(main)) return null
  try {
    const targets = relationsOf(office, main)
    const parts = elementsOf(office.part(main), element).flatMap((attributes) => {
      const path = targets.get(attributes['r:id'] ?? attributes.id ?? '')?.path
      return path && office.has(path)
        ? [{ name: (naming && attributes[naming]) || '', path, isHidden: /hidden/i.test(attributes.state ?? '') }]
        : []
    })
    return parts.length > 0 ? parts : null
  } catch (error) {
    if (isBeyondMeasure(error)) throw error
    return null
  }
}

/** What a part refers to, by the ids that it uses. */
export function relationsOf(office: OfficePackage, path: string): Map<string, { path: string; type: string }> {
  const cut = path.lastIndexOf('/') + 1
  const folder = path.slice(0, cut)
  const list = `${folder}_rels/${path.slice(cut)}.rels`
  if (!office.has(list)) return new Map()
  return new Map(
    elementsOf(office.part(list), 'Relationship').map(({ Id = '', Target = '', Type = '' }) => [
      Id,
      { path: Target.startsWith('/') ? Target.slice(1) : joined(folder, Target), type: Type },
    ]),
  )
}

function joined(folder: string, target: string): string {
  const steps: string[] = []
  for (const step of `${folder}${target}`.split('/')) {
    if (step === '..') steps.pop()
    else if (step !== '.') steps.push(step)
  }
  return steps.join('/')
}

/** "slide10.xml" comes after "slide2.xml". */
export function officeNumericSort20(one: string, other: string): number {
  const number = (path: string) => Number(/(\d+)\.xml$/i.exec(path)?.[1] ?? 0)
  return number(one) - number(other)
}

/** The parts of a kind by their numbers, for a package whose main part is of no help. */
export function numberedParts(
  office: OfficePackage,
  pattern: RegExp,
): { name: string; path: string; isHidden: boolean }[] {
  const paths = office.paths.filter((path) => pattern.test(path)).sort(officeNumericSort20)
  return paths.map((path) => ({ name: '', path, isHidden: false }))
}
