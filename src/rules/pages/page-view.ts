import { normalizeUrl } from '#rules/pages/urls'
import { safely, textOf } from '#rules/text'

export interface BrowserResult {
  type: 'browser_result'
  url: string
  title: string
  status: string
  summary: string
  screenshot: unknown
  content: string
  verified: boolean
  /** Why the result is not verified; empty when it is. */
  verification: string
}

export function browserResult(fields: Partial<Omit<BrowserResult, 'type'>>): BrowserResult {
  const { url, title, status, summary, screenshot, content, verified, verification } = fields ?? {}
  return {
    type: 'browser_result',
    url: textOf(url),
    title: textOf(title),
    status: textOf(status) || 'failed',
    summary: textOf(summary),
    screenshot: screenshot ?? null,
    content: textOf(content),
    verified: Boolean(verified),
    verification: textOf(verification),
  }
}

export interface NavigationCheck {
  ok: boolean
  /** Empty when ok. */
  reason: string
  redirected?: true
  actualUrl?: string
  title?: string
}

/** What counts is the address that the page reports: a login wall or a hotel's network answers for any other. */
export function verifyNavigation(asked: string, reported: string, title: string): NavigationCheck {
  const actualUrl = textOf(reported)
  if (!actualUrl) return { ok: false, reason: 'no page address came back' }
  const [wanted, reached] = [hostOf(normalizeUrl(asked)), hostOf(actualUrl)]
  if (wanted && reached && wanted !== reached) {
    const reason = `redirected to ${reached} — the requested page did not load`
    return { ok: false, reason, redirected: true, actualUrl }
  }
  return { ok: true, reason: '', actualUrl, title: textOf(title) }
}

function hostOf(url: string): string {
  return safely(() => new URL(url).hostname.toLowerCase(), '')
}

export interface ViewElement {
  /** It can be clicked or typed into. */
  interactable?: boolean
  name?: string
  label?: string
  value?: string
  /** In pixels. */
  rect?: { w: number; h: number }
}

export interface PageView {
  elements: readonly ViewElement[]
  /** In pixels, 0 when unknown. */
  width: number
  height: number
}

/** Why a view has too little to click, or null. A small window may well show little. */
export function thinViewReason(view: PageView): string | null {
  const { elements = [], width = 0, height = 0 } = view ?? {}
  const count = elements.filter((element) => element?.interactable).length
  const small = width > 0 && width < 400 && height > 0 && height < 300
  if (small || count >= 3) return null
  return `thin view: only ${count} interactable element(s) — drive the page with the browser tool instead of clicking it`
}

/** What can be clicked is the last to be left out. */
export function keepInteractableFirst<Element extends ViewElement>(
  elements: readonly Element[],
  cap?: number,
): { kept: Element[]; omitted: number } {
  const all = elements ?? []
  const sorted = [...all.filter((element) => element.interactable), ...all.filter((element) => !element.interactable)]
  const kept = sorted.slice(0, cap ?? all.length)
  return { kept, omitted: all.length - kept.length }
}
