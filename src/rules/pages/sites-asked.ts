/** Of a page or a script. */
export const addressInCode = /(?<=["'`(]\s*)(?:https?|wss?):\/\/[^\s"'`<>()\\]+/gi
const asks = /\b(?:fetch|XMLHttpRequest|WebSocket|EventSource|sendBeacon|axios|import)\b/
/** Where a tag loads or sends something by itself. */
const loading = /\b(?:src|action|data|poster|srcset)\s*=\s*["']?[^"'>]*|<link\b[^>]*|url\([^)]*/gi

/** With which sites a page speaks by itself, as far as its code says it: some put their addresses together only while they run. */
export function sitesAsked(text: string): string[] {
  const withoutLinks = text.replace(/<a\s[^>]*>/gi, '')
  const places = asks.test(withoutLinks) ? withoutLinks : (withoutLinks.match(loading) ?? []).join('\n')
  const hosts = (places.match(addressInCode) ?? []).flatMap((url) => (URL.canParse(url) ? new URL(url).hostname : []))
  // Drawings and feeds are named after addresses that nobody asks.
  return [...new Set(hosts)].filter((host) => host.includes('.') && !/(?:^|\.)w3\.org$/.test(host))
}
