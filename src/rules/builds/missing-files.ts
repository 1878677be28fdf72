import { joined } from '#rules/builds/project-paths'
import { textOf } from '#rules/text'

/** Paths with what the files hold. */
export type Files = Readonly<Record<string, string>>

export interface ReferenceIssue {
  /** The page. */
  path: string
  /** The reference as the page writes it. */
  ref: string
  kind: 'missing-ref'
}

export interface ReferenceCheck {
  issues: ReferenceIssue[]
  /** How many pages were looked at. */
  checked: number
}

// A tag ends at the next "<" at the latest, so that a page of unclosed ones is not read over and over.
const loads = /<(?:script(?=\s)[^<>]*?\ssrc|link(?=\s)[^<>]*?\shref)\s*=\s*["']([^"']*)["']/gi
/** Also what a server fills in, as in "{{ url_for(…) }}". */
const elsewhere = /^\s*(?:https?:\/\/|\/\/|data:|#|mailto:|\{[{%]|<[%?]|\$\{)/i

/** A page does without its icon, and the others only tell where else something stands. */
const besides = /^<link(?=\s).*?\srel\s*=\s*["']?[^"'>]*\b(?:icon|canonical|alternate|author|license|help|search)\b/is
const longestTag = 500

/** Looks whether the scripts and styles that the pages of a build load are files of that build. */
export function verifyBuildInterfaces(files: Files | null | undefined): ReferenceCheck {
  const pages = Object.entries(files ?? {}).filter(([path]) => /\.html?$/i.test(path))
  const isThere = (path: string) => Object.hasOwn(files!, path)
  const issues = pages.flatMap(([path, content]) =>
    missingRefs(path, textOf(content), isThere).map((ref) => ({ path, ref, kind: 'missing-ref' }) as const),
  )
  return { issues, checked: pages.length }
}

/** What one page loads that isn't there. */
export function missingRefs(path: string, content: string, isThere: (path: string) => boolean): string[] {
  const refs = Array.from(content.matchAll(loads)).flatMap(({ 1: ref = '', index }) => {
    const [tag] = content.slice(index, index + longestTag).split('>', 1)
    return besides.test(tag!) ? [] : ref
  })
  return refs.filter((ref) => !elsewhere.test(ref) && !placesOf(path, ref).some(isThere))
}

/** "/app.js" lies at the top of what is served: beside the page, or in the project's first folder. */
const placesOf = (page: string, ref: string) => [resolve(page, ref), ...(ref.startsWith('/') ? [resolve('', ref)] : [])]

/** The file that a page means. What follows "?" or "#" is for the server and the reader. */
function resolve(page: string, ref: string): string {
  return joined(page.split('/').slice(0, -1), ref.split(/[?#]/, 1)[0]!)
}
