/*
 * Takes themes from a file or an object, checks them, and has the app show or apply them.
 * `importCustomThemeR16` is the way in: `themesIn` finds the themes, `themeFrom` checks one, and
 * its CSS goes through `cleanCss`, then rule by rule and declaration by declaration. A fault at
 * any depth comes back as a message or refusal and ends the import; the CSS isn't repaired, it
 * only loses its comments. Applying goes through `changeOnceShown` with the preview id, and reads
 * the themes a second time.
 */
import type { Adapters } from '#operations/kit/adapters'
import { type Given, textFrom } from '#operations/kit/read'
import {
  imagesIn,
  isActive,
  isEmbeddedImage,
  isPlainValue,
  isTokenName,
  withoutQuoted,
} from '#operations/ui-r16/css-text'
import {
  allOf,
  ask,
  changeOnceShown,
  clean,
  colour,
  inSteps,
  isRefused,
  type Refusal,
  refuse,
  safeId,
  text,
} from '#operations/ui-r16/frame'
import { isRecord, recordOf } from '#rules/record'
import { safely } from '#rules/text'

/** Themes that somebody else has made: colours, and a piece of CSS that may set tokens and do nothing else. */

export interface Theme {
  name: string
  ui: Record<string, string>
  terminal: Record<string, string>
  css: string
}

const mostBytes = 64 * 1024
const denied = (message: string): Refusal => refuse('DENIED', message)

const forbidden = /@(?:import|charset|namespace)\b|-moz-binding|behavior\s*:/i
const isForbidden = (css: string): boolean => forbidden.test(css) || isActive(css)

/**
 * The whole selector has to fit, so ":root" and ".vexora-theme-dark" pass, while ":root, body" or
 * a descendant selector doesn't.
 */
const selectors = /^(?::root|(?::root)?\[data-vexora-theme\]|\.vexora-theme-[\w-]+)$/

/** The CSS of a theme without its comments, or why it isn't taken. */
function cleanCss(given: string): string | Refusal {
  // Counted in bytes of UTF-8 and not in characters: an "é" takes two.
  if (new TextEncoder().encode(given).length > mostBytes) {
    return refuse('INVALID', 'Theme CSS must be no larger than 64 KiB.')
  }
  const css = given.replace(/\/\*[\s\S]*?(\*\/|$)/g, (comment, end) => (end ? '' : comment))
  const bare = withoutQuoted(css)
  // A comment can part a word, which is whole again without it.
  if (isForbidden(given) || isForbidden(css) || bare.includes('\\')) {
    return denied('This theme contains CSS that cannot be imported.')
  }
  if (/\/\*|@/.test(css)) return denied('This theme contains an unsupported CSS rule.')
  const images = imagesIn(css)
  if (!images) return denied('This theme contains an incomplete image reference.')
  // A theme without images has an empty list and passes; `null` above means a reference that
  // couldn't be read to its end.
  if (!images.every(isEmbeddedImage)) return denied('Theme images must be embedded as base64 image data.')
  const fault = faultOfRules(css, bare)
  return fault ? denied(fault) : css
}

const incomplete = 'The theme CSS is not a complete set of rules.'

/** `bare` is the same text without what stands in quotes: braces there open nothing. */
function faultOfRules(css: string, bare: string): string | undefined {
  // `start` is where the present rule begins and `open` where its brace stands. In
  // ":root{--vexora-accent:#fff}" the braces are at 5 and 26, which gives the selector ":root" and
  // the block between them. Positions found in `bare` cut `css`, so both texts must have the same
  // length.
  let start = 0
  let open: number | undefined
  for (const { 0: brace, index } of bare.matchAll(/[{}]/g)) {
    if (brace === '{') {
      if (open !== undefined) return 'Nested CSS rules are not allowed.'
      open = index
      continue
    }
    if (open === undefined) return 'The theme CSS is not balanced.'
    const selector = css.slice(start, open).trim()
    const block = css.slice(open + 1, index).trim()
    if (!selector || !block) return 'Empty theme CSS rules are not allowed.'
    if (!selectors.test(selector)) return 'Theme CSS must use a Vexora theme selector.'
    const fault = faultOfBlock(block)
    if (fault) return fault
    start = index + 1
    open = undefined
  }
  // What may be left over is a brace still open, text after the last rule, or a quote mark that
  // `withoutQuoted` didn't take away. Text with nothing in it has no fault.
  return open !== undefined || bare.slice(start).trim() || /["']/.test(bare) ? incomplete : undefined
}

function faultOfBlock(block: string): string | undefined {
  const declarations = declarationsIn(block)
  if (!declarations) return 'A theme CSS declaration is not balanced.'
  // The semicolon after the last declaration leaves an empty piece behind, which is no fault.
  for (const declaration of declarations.filter((one) => one.trim())) {
    const colon = declaration.indexOf(':')
    // Covers a missing colon (-1) and a missing name (0). Only the first colon parts the two, so
    // the one in "data:" stays with the value.
    if (colon < 1) return 'A theme CSS declaration is not valid.'
    const [name, value] = [declaration.slice(0, colon), declaration.slice(colon + 1)]
    if (!isTokenName(name.trim()) || !isPlainValue(value.trim())) {
      return 'Theme CSS properties must use the --vexora- namespace.'
    }
  }
  return undefined
}

/** A semicolon in quotes or parentheses ends none. Null where a parenthesis isn't closed. */
function declarationsIn(block: string): string[] | null {
  const declarations: string[] = []
  let [start, depth] = [0, 0]
  for (const { 0: sign, index } of withoutQuoted(block).matchAll(/[();]/g)) {
    // In "--vexora-a:url(x;y);--vexora-b:1px" the first semicolon stands at depth 1 and is passed
    // over, the second at depth 0 and ends a declaration. That makes two pieces.
    if (sign !== ';') depth += sign === '(' ? 1 : -1
    else if (depth === 0) {
      declarations.push(block.slice(start, index))
      start = index + 1
    }
  }
  return depth === 0 ? [...declarations, block.slice(start)] : null
}

/** The themes of a file, given as text or as what it holds. One that can't be taken refuses all. */
function themesIn(file: unknown): Theme[] | Refusal {
  const held = typeof file === 'string' ? safely((): unknown => JSON.parse(file), undefined) : file
  // JSON can't hold `undefined`, so for a text it can only mean that parsing failed.
  if (held === undefined && typeof file === 'string') return refuse('INVALID', 'The theme file is not valid JSON.')
  // Three shapes are taken: an object with a list under `themes`, a bare list, and a single theme.
  // Where `themes` is no list, the object itself is read as one theme.
  const { themes = held } = recordOf(held)
  const list = Array.isArray(themes) ? themes : [held]
  if (list.length === 0) return refuse('INVALID', 'The theme file contains no themes.')
  return allOf(list.map(themeFrom))
}

function themeFrom(given: unknown): Theme | Refusal {
  if (!isRecord(given)) return refuse('INVALID', 'Each theme must be an object.')
  const name = text(given.name, 80)
  if (!name) return refuse('INVALID', 'Each theme needs a name.')
  const [ui, terminal] = [coloursIn(given.ui), coloursIn(given.terminal)]
  if (!ui || !terminal) return denied('Theme colour values must be valid colours.')
  const css = cleanCss(textFrom(given.css))
  return typeof css === 'string' ? { name, ui, terminal, css } : css
}

function coloursIn(given: unknown): Record<string, string> | null {
  // A surface that is left out counts as one without colours. `null` as the result is kept for a
  // surface with a fault, and a single wrong name or colour is enough for that.
  const surface = given ?? {}
  if (!isRecord(surface)) return null
  const colours = Object.entries(surface).map(([name, value]): [string, string] => [name, colour(value)])
  const areRight = colours.every(([name, value]) => /^[a-z][\w-]{0,47}$/i.test(name) && value)
  return areRight ? Object.fromEntries(colours) : null
}

export interface ThemePreview {
  ok: true
  status: 'PREVIEW'
  themes: Theme[]
  preview: unknown
  previewId: string | null
  requiresPreviewBeforeApply: true
}

type ThemeRequest = Given<
  'action' | 'fileText' | 'theme' | 'previewed' | 'confirmed' | 'previewId' | 'themeId' | 'baseTheme' | 'instruction'
>

/** Shows themes, and applies them once that was confirmed. The three other actions go to the app as they are. */
export function importCustomThemeR16(adapters: Adapters | null | undefined, request?: ThemeRequest): unknown {
  const { action, fileText, theme, themeId, baseTheme, instruction } = recordOf(request)
  const noBase = () => refuse('INVALID', 'Choose a base theme first.')
  if (action === 'marketplace') return ask(adapters, 'listThemeMarketplace')
  if (action === 'download-base') {
    const id = safeId(themeId)
    return id ? ask(adapters, 'downloadThemeBaseFile', id) : noBase()
  }
  if (action === 'agent-customise') {
    return isRecord(baseTheme)
      ? ask(adapters, 'customiseThemeBaseFile', clean(baseTheme), text(instruction, 2000))
      : noBase()
  }
  const read = () => themesIn(fileText ?? theme)
  // Read before the app is asked anything, so a broken file is refused without a preview. An
  // action that isn't known, or none, goes on to the preview below, which applies nothing.
  const themes = read()
  if (isRefused(themes)) return themes
  if (action === 'apply') {
    const verify = (previewId: string) => ask(adapters, 'verifyThemePreview', previewId)
    return changeOnceShown('theme', request, verify, (previewId) => {
      // The file may have changed while the app was asked.
      const now = read()
      return isRefused(now) ? now : ask(adapters, 'applyThemeTokenOverrides', now, { previewId })
    })
  }
  return inSteps(function* () {
    const preview = yield ask(adapters, 'previewThemeTokenOverrides', themes)
    if (isRefused(preview)) return preview
    const previewId = text(recordOf(preview).previewId, 160) || null
    const shown = { themes, preview: clean(preview), previewId }
    return { ok: true, status: 'PREVIEW', ...shown, requiresPreviewBeforeApply: true } satisfies ThemePreview
  })
}
