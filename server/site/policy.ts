import { createHash } from 'node:crypto'
import type { Settings } from '../settings'

/**
 * What the page may load. Replies of models and pages from the web are shown in it, so a script that slips through
 * the sanitiser must still find no way to run or to send anything out.
 */
export function contentPolicy(page: string, { relay, liveView, nodes, services }: Settings): string {
  const servers = [relay, liveView, ...nodes.nodes, ...Object.values(services)].filter((address) =>
    URL.canParse(address),
  )
  const ours = [...new Set(servers.map((address) => new URL(address).origin))]
  const rules: Record<string, string[]> = {
    'default-src': ["'self'"],
    'script-src': ["'self'", ...inlineScripts(page).map(hashSource)],
    'style-src': ["'self'"],
    // Formulas are set with sizes and offsets on each sign.
    'style-src-attr': ["'unsafe-inline'"],
    // Pictures of others come by way of the relay: an address alone can carry out what was said here.
    'img-src': ["'self'", 'data:', 'blob:', ...ours],
    'media-src': ["'self'", 'data:', 'blob:', ...ours],
    'font-src': ["'self'", 'data:'],
    'connect-src': ["'self'", 'data:', 'blob:', ...ours],
    // The remote browser may show its picture in a frame of its own. A frame that goes on to a page out of its own address gets back all
    // that was taken away in it.
    'frame-src': ["'self'", ...(URL.canParse(liveView) ? [new URL(liveView).origin] : [])],
    'worker-src': ["'self'", 'blob:'],
    'object-src': ["'none'"],
    'base-uri': ["'self'"],
    'form-action': ["'self'"],
    'frame-ancestors': ["'self'"],
  }
  return Object.entries(rules)
    .map(([name, sources]) => `${name} ${sources.join(' ')}`)
    .join('; ')
}

/**
 * Documents that others have written run in `src/render/frame.html`, which says itself what they may load. These add
 * what only a server can say: an origin of their own, however the frame is opened, and no connection at all, not even
 * the ones that a browser opens ahead of a link or for a call.
 */
export const frameHeaders: Readonly<Record<string, string>> = {
  'Content-Security-Policy': "sandbox allow-scripts allow-forms allow-modals; frame-ancestors 'self'",
  'Connection-Allowlist': '()',
}

function inlineScripts(page: string): string[] {
  const scripts = page.matchAll(/<script\b([^>]*)>([\s\S]*?)<\/script>/gi)
  return Array.from(scripts).flatMap(([, attributes, text]) => (/\ssrc\s*=/i.test(attributes!) ? [] : [text!]))
}

function hashSource(script: string): string {
  return `'sha256-${createHash('sha256').update(script).digest('base64')}'`
}
