import { descriptionCheck } from '#builder/check/document-checks'
import { pythonCheck54 } from '#builder/check/python-check'
import {
  chunkCheck54,
  PARSE_CAP,
  type ProjectTree,
  parseCheck54,
  SCRIPT,
  syntaxErrorOf,
  TOO_LARGE_TO_CHUNK,
  treeOf,
} from '#builder/check/script-check'
import { missingRefs } from '#rules/builds/missing-files'
import { cut, messageOf, textOf } from '#rules/text'

/** Languages that nothing here can read. */
export const UNSUPPORTED_EXTS20 = /\.(?:java|go|php|rb|rs|c|h|cpp|cs|kt|swift)$/i

const unreadable = 'no isolated syntax parser is configured for this source language'

/** What is known of a file after a look at it. Nothing of it was run. */
export interface Check {
  /** What is wrong, in a sentence; empty when nothing was found. */
  message: string
  /** Nothing could look at it: "too large" says nothing against it, an unreadable language is no pass. */
  unchecked?: 'no check' | 'too large' | 'unreadable language'
}

const checks: readonly (readonly [kind: RegExp, check: (content: string) => string])[] = [
  [/\.html?$/i, (content) => htmlCheck54(content) || pageScriptsCheck(content)],
  [/\.css$/i, cssCheck54],
  [/\.(?:xml|svg)$/i, xmlCheck54],
  [/\.py$/i, pythonCheck54],
  [/\.workbook\.spec\.json$/i, (content) => descriptionCheck('workbook', content)],
  [/\.deck\.spec\.json$/i, (content) => descriptionCheck('deck', content)],
  [/\.document\.spec\.json$/i, (content) => descriptionCheck('document', content)],
  [/\.md$/i, (content) => (content.trim() ? '' : 'empty markdown file')],
]

/** The one way in which a file of a project is judged. Without the tree nobody looks where its imports lead. */
export function checkFile(path: string, content: unknown, tree?: ProjectTree | null): Check {
  const text = textOf(content)
  const own = checks.find(([kind]) => kind.test(path))
  if (own) return { message: own[1](text) || (tree && /\.html?$/i.test(path) ? loadsCheck(path, text, tree) : '') }
  if (UNSUPPORTED_EXTS20.test(path)) return { message: unreadable, unchecked: 'unreadable language' }
  if (!SCRIPT.test(path)) {
    return /\.json$/i.test(path) ? { message: syntaxErrorOf(path, text) } : { message: '', unchecked: 'no check' }
  }
  if (text.length <= PARSE_CAP) return { message: syntaxErrorOf(path, text, tree) }
  const message = chunkCheck54(path, text, tree)
  return message === TOO_LARGE_TO_CHUNK ? { message: '', unchecked: 'too large' } : { message }
}

/** What keeps a file from being read by a program; empty where nothing speaks against it. */
export function faultIn(path: string, text: string): string {
  const { message, unchecked } = checkFile(path, text)
  return unchecked ? '' : message
}

/** The same as a text: empty for a file that passes, and a sign for one that is too large. */
export function verifyFile54(path: string, content: unknown, files?: Readonly<Record<string, string>> | null): string {
  const { message, unchecked } = checkFile(path, content, files && treeOf(files))
  return unchecked === 'too large' ? TOO_LARGE_TO_CHUNK : message
}

/** A whole page, or a piece of one with at least one element that is closed. */
export function htmlCheck54(content: string): string {
  if (!content.includes('<')) return 'contains no HTML tags (looks like markdown, not a page)'
  const isClosed = /<\/html\s*>/i.test(content)
  if (/<html[\s>]/i.test(content)) return isClosed ? '' : 'has <html> with no matching </html>'
  if (/<!doctype\s+html/i.test(content) && !isClosed) return 'has a doctype with no </html>'
  const opened = new Set<string>()
  for (const [, slash, name] of content.matchAll(/<(\/?)([a-z][a-z0-9]*)(?=[\s>])/gi)) {
    if (!slash) opened.add(name!.toLowerCase())
    else if (opened.has(name!.toLowerCase())) return ''
  }
  return 'has tags but no matched open/close pair (not a page or a fragment)'
}

/** What a server fills in before anybody reads the page. */
const filledIn = /\{[{%]|<[%?]/

/** Small projects have all their code in the page. */
function pageScriptsCheck(content: string): string {
  const pieces = content
    .replace(/<!--.*?(?:-->|$)/gs, (comment) => comment.replace(/[^\n]/g, ''))
    .split(/<\/script\s*>/i)
  let startLine = 1
  for (const piece of pieces.slice(0, -1)) {
    const start = piece.search(/<script[\s>]/i)
    const end = piece.indexOf('>', start) + 1
    const [, type = ''] = /\btype\s*=\s*["']?([^"'\s>]*)/i.exec(piece.slice(start, end)) ?? []
    const before = piece.slice(0, end).split('\n').length - 1
    const source = piece.slice(end)
    const isScript = start >= 0 && /^(?:(?:text|application)\/javascript|module)?$/i.test(type)
    if (isScript && !filledIn.test(source) && source.length <= PARSE_CAP) {
      const sourceType = type.toLowerCase() === 'module' ? 'module' : 'script'
      const error = parseCheck54(source, '', { startLine: startLine + before, sourceType })
      if (error) return error
    }
    startLine += piece.split('\n').length - 1
  }
  return ''
}

/** A page works without its style sheet, and only looks plain. */
export const isStyle = (ref: string): boolean => /\.css(?:[?#]|$)/i.test(ref)

/** Models mix up the names of their own files, or forget what a module needs, and then nothing in the page works. */
function loadsCheck(path: string, content: string, tree: ProjectTree): string {
  const missing = missingRefs(path, content, tree.has).find((ref) => !isStyle(ref))
  if (missing !== undefined) {
    const others = tree.paths.filter((other) => other !== path).slice(0, 20)
    return `${missing} is loaded, but not in the project, which has ${others.join(', ') || 'no other file'}`
  }
  for (const [tag, , src = ''] of content.matchAll(/<script(?=\s)[^<>]*?\ssrc\s*=\s*(["'])([^"'<>]*)\1[^<>]*>/gi)) {
    const usesModules = /^\s*(?:import\s*["'{*\w]|export\s)/m.test(textOf(tree.meant(path, src)))
    if (usesModules && !/\stype\s*=/i.test(tag)) return `${src} uses import or export, so its tag needs type="module"`
  }
  return ''
}

export function cssCheck54(content: string): string {
  if (typeof CSSStyleSheet === 'function' && 'replaceSync' in CSSStyleSheet.prototype) {
    try {
      new CSSStyleSheet().replaceSync(content)
    } catch (error) {
      return `CSS parse failed (${cut(messageOf(error), 100)})`
    }
  }
  // Browsers close by themselves what a style sheet has left open, and then its last rules are lost.
  return cssBrace54(content)
}

export function cssBrace54(content: string): string {
  const code = content.replace(/\/\*(?:.*?\*\/|.*)|"[^"\\\n]*(?:\\.[^"\\\n]*)*"?|'[^'\\\n]*(?:\\.[^'\\\n]*)*'?/gs, '""')
  let open = 0
  for (const brace of code.match(/[{}]/g) ?? []) {
    open += brace === '{' ? 1 : -1
    if (open < 0) return 'CSS has a closing brace with no opening brace'
  }
  return open > 0 ? `CSS has ${open} unclosed brace${open > 1 ? 's' : ''}` : ''
}

export function xmlCheck54(content: string): string {
  if (typeof DOMParser !== 'function') return 'XML cannot be checked on this platform (no DOMParser)'
  try {
    // Under its own name, the browser would report a style sheet in a drawing as one that our page may not have.
    const text = content.replace(/(<\/?(?:[\w-]+:)?)style(?=[\s/>])/g, '$1sheet')
    const [error] = new DOMParser().parseFromString(text, 'application/xml').getElementsByTagName('parsererror')
    return error ? `XML parse failed (${cut(textOf(error.textContent), 100)})` : ''
  } catch (error) {
    return `XML parse failed (${cut(messageOf(error), 100)})`
  }
}
