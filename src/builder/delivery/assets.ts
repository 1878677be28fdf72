import type { BuildJob } from '#builder/job/job-record'
import { withoutTraces } from '#photos/without-traces'
import { base64Of, bytesOf } from '#rules/media/base64'
import { safely, textOf } from '#rules/text'

type Encoding = 'base64' | 'text'

/** What can stand in a page itself, by the ending of its name. */
const kinds: Readonly<Record<string, readonly [type: string, encoding: Encoding]>> = {
  png: ['image/png', 'base64'],
  jpg: ['image/jpeg', 'base64'],
  jpeg: ['image/jpeg', 'base64'],
  gif: ['image/gif', 'base64'],
  webp: ['image/webp', 'base64'],
  ico: ['image/x-icon', 'base64'],
  svg: ['image/svg+xml', 'text'],
  mp3: ['audio/mpeg', 'base64'],
  wav: ['audio/wav', 'base64'],
  ogg: ['audio/ogg', 'base64'],
  mp4: ['video/mp4', 'base64'],
  webm: ['video/webm', 'base64'],
  woff: ['font/woff', 'base64'],
  woff2: ['font/woff2', 'base64'],
  ttf: ['font/ttf', 'base64'],
  otf: ['font/otf', 'base64'],
  json: ['application/json', 'text'],
  css: ['text/css', 'text'],
}

const kindOf = (path: string) => kinds[/\.([a-z\d]+)$/i.exec(path)?.[1]?.toLowerCase() ?? '']

/** A picture, a sound, a font: nothing that a model could write. */
export const isMedia = (path: string): boolean => kindOf(path)?.[1] === 'base64'

/** A file of the project as an address that needs no server. Null when there is none, or it has no such form. */
export function hostedAssetUri83({ files = {}, binaryFiles116 = {} }: BuildJob, path: string): string | null {
  const content = Object.hasOwn(files, path) ? textOf(files[path]) : ''
  if (!content) return null
  if (content.startsWith('data:')) return bare(content)
  const kind = kindOf(path)
  if (!kind) return null
  const [type, encoding] = kind
  const isBase64 = encoding === 'base64' || Object.hasOwn(binaryFiles116, path)
  return isBase64 ? bare(`data:${type};base64,${content.replace(/\s+/g, '')}`) : textUri(type, content)
}

/** A project may have brought photos along that tell everybody where they were taken. */
function bare(address: string): string {
  const [, head, photo] = /^(data:image\/(?:jpe?g|png|webp)[^,]*;base64,)(.*)$/is.exec(address) ?? []
  const withoutPlace = () => {
    const bytes = bytesOf(photo!)
    const shown = withoutTraces(bytes)
    return shown === bytes ? address : head + base64Of(shown)
  }
  return head && photo ? safely(withoutPlace, address) : address
}

export function textUri(type: string, text: string): string {
  // Half of a sign, as an answer that broke off may end with, can't be written in an address.
  return `data:${type};charset=utf-8,${encodeURIComponent(text.replace(/[\uD800-\uDFFF]/gu, '\uFFFD'))}`
}

const elsewhere = /^(?:[a-z][a-z\d+.-]*:|\/\/|#|$)/i

/**
 * The file that a reference means when it stands in a file of this folder. What begins with "/" lies at the top of the
 * project. Null when the project has no such file: the reference is then left as it is.
 */
export function projectFile({ files = {} }: BuildJob, folder: string, reference: string): string | null {
  const written = reference.trim()
  if (elsewhere.test(written)) return null
  const place = written.split(/[?#]/, 1)[0]!
  const steps = place.startsWith('/') ? [] : folder.split('/').filter(Boolean)
  for (const step of place.split('/')) {
    if (step === '..') {
      if (steps.length === 0) return null
      steps.pop()
    } else if (step && step !== '.') steps.push(step)
  }
  const path = steps.join('/')
  return [path, decoded(path)].find((one) => Object.hasOwn(files, one)) ?? null
}

function decoded(path: string): string {
  try {
    return decodeURIComponent(path)
  } catch {
    return path
  }
}

export function folderOf(path: string): string {
  return path.slice(0, Math.max(0, path.lastIndexOf('/')))
}

/** A project's own data, asked for by its name. */
export function withFetches(job: BuildJob, text: string, folder: string): string {
  return text.replace(/\bfetch\(\s*(["'])([^"'\\\n]+)\1\s*\)/g, (whole, _, reference: string) => {
    const path = projectFile(job, folder, reference)
    const address = path && hostedAssetUri83(job, path)
    return address ? `fetch("${address}")` : whole
  })
}
