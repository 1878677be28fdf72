import { turning } from '#rules/language/literal'
import { cut, safely, textOf } from '#rules/text'

/** The path that a model means when it writes one with quotes, as a file address or from the home folder. */
export function cleanPath(path: string): string {
  let cleaned = textOf(path)
    .trim()
    .replace(/^["']|["']$/g, '')
  if (cleaned.startsWith('file://')) {
    const encoded = cleaned.slice('file://'.length)
    cleaned = safely(() => decodeURIComponent(encoded), encoded).replace(/^\/(?=[a-z]:\/)/i, '')
  }
  return cleaned.startsWith('~/') ? cleaned.slice(2) : cleaned
}

/** The last dot with what follows it; a dot in the name of a folder begins no extension. */
const extension = /\.[^./]+$/

/** A free name in place of a taken one, so that no file overwrites another. */
export function collisionName(name: string, taken?: Iterable<string> | null): string {
  const wanted = textOf(name)
  const names = new Set(taken)
  const [ending = ''] = wanted.match(extension) ?? []
  const stem = wanted.slice(0, wanted.length - ending.length)
  let free = wanted
  for (let number = 1; names.has(free); number += 1) free = `${stem}_${number}${ending}`
  return free
}

const MAX_NAME = 120

/** Signs that a file system refuses, and those that make a name read backwards and so hide its real ending. */
const unsafeInNames = /[\p{Cc}\\/:*?"<>|\u202A-\u202E\u2066-\u2069]/gu

/** A name that is fit to be stored and shown. */
export function safeFilename(name: string): string {
  const safe = textOf(name).replace(unsafeInNames, '_').trim()
  if (/^\.*$/.test(safe)) return 'file'
  if (safe.length <= MAX_NAME) return safe
  const ending = safe.match(extension)?.[0] ?? ''
  const kept = ending.length < MAX_NAME ? ending : ''
  return cut(safe, MAX_NAME - kept.length).trim() + kept
}

/** A name as a model reads it: one with line breaks could add lines to a prompt that look like ours, and a program that is turned around ends in "exe.pdf". */
export function nameInPrompt(name: string): string {
  return cut(
    textOf(name)
      .replace(turning, '')
      .replace(/[\p{Cc}\u2028\u2029]+/gu, ' '),
    200,
  ).trim()
}

const systemFiles = new Set(['.DS_Store', 'Thumbs.db', 'desktop.ini'])

/** What operating systems leave in archives and no user put there. */
export function skipWalkPath(path: string): boolean {
  const steps = textOf(path).split(/[\\/]/)
  const name = steps.pop() ?? ''
  return systemFiles.has(name) || steps.includes('__MACOSX')
}

export type FileKind =
  'image' | 'video' | 'audio' | 'code' | 'archive' | 'pdf' | 'docx' | 'text' | 'sheet' | 'data' | 'slides' | 'unknown'

const kinds: readonly (readonly [FileKind, string])[] = [
  ['image', 'jpg jpeg png gif webp bmp tiff svg ico'],
  ['video', 'mp4 webm mov mkv avi'],
  ['audio', 'mp3 wav ogg m4a flac'],
  ['code', 'py js ts jsx tsx html css java c cpp cs go rs rb php swift kt sh bash ps1 lua r m sql yaml toml'],
  ['archive', 'zip rar tar gz 7z bz2 xz'],
  ['pdf', 'pdf'],
  ['docx', 'docx doc'],
  ['text', 'txt md rst log'],
  ['sheet', 'csv tsv xlsx xls ods'],
  ['data', 'json xml'],
  ['slides', 'pptx ppt'],
]
const kindOf: ReadonlyMap<string, FileKind> = new Map(
  kinds.flatMap(([kind, endings]) => endings.split(' ').map((ending) => [ending, kind] as const)),
)

/** “pdf”, of “Report.PDF”. The whole name where it has no dot. */
export const endingOf = (name: string): string => name.slice(name.lastIndexOf('.') + 1).toLowerCase()

export function detectFileType(name: string): FileKind {
  return kindOf.get(endingOf(textOf(name))) ?? 'unknown'
}

/** A file or a search phrase: its own shape decides, never the words around it. */
export function looksLikeFile(text: string): boolean {
  return /[\\/]|\.(?:mp4|mp3|wav|pdf|docx|doc|txt|png|jpg|jpeg|zip|md|csv|xlsx|pptx)$/i.test(textOf(text).trim())
}

/** The one folder that most project archives wrap everything in, such as "shop-main/". Empty where there is none. */
export function zipRootStrip36(paths: readonly string[]): string {
  const [first = '', ...rest] = (paths[0] ?? '').split('/')
  const wrapper = `${first}/`
  return rest.length > 0 && first && !first.includes('.') && paths.every((path) => path.startsWith(wrapper))
    ? wrapper
    : ''
}
