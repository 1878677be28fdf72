/** What the offline copy holds: the app itself, never what a service answers. */
const endings = /\.(?:html|js|css|json|png|jpe?g|svg|webp|ico|woff2?)$/i
const services = /\/(?:api|share|history|scheduler|relay|live-view)\//i

export interface PageRequest {
  method: string
  mode?: string
  url: string
}

/** `scope` is the folder of the app: the address of the worker's script without its name. */
export function isAppFile({ method, mode, url }: PageRequest, scope: string): boolean {
  const address = new URL(url)
  if (method !== 'GET' || address.origin !== new URL(scope).origin || services.test(address.pathname)) return false
  if (mode === 'navigate' && isAppPage(url, scope)) return true
  return endings.test(address.pathname) || url.startsWith(new URL('built/', scope).href)
}

/** Pages name the scripts that belong to them, so a stored old page would load an old app. */
export function isShellDocument({ mode, url }: PageRequest, scope: string): boolean {
  const { origin, pathname } = new URL(url)
  return mode === 'navigate' || (origin === new URL(scope).origin && /^\/$|\.html$/i.test(pathname))
}

export function appPage(scope: string): string {
  return new URL('index.html', scope).href
}

export function isAppPage(url: string, scope: string): boolean {
  return [scope, appPage(scope)].includes(url.split(/[?#]/)[0]!)
}

/** The files of its own that a page names. */
export function filesNamedBy(page: string, scope: string): string[] {
  const named = Array.from(page.matchAll(/\b(?:src|href)\s*=\s*(?:"([^"]*)"|'([^']*)')/gi))
  const addresses = named.flatMap(([, double, single]) => {
    const value = double ?? single ?? ''
    return URL.canParse(value, scope) ? [new URL(value, scope)] : []
  })
  const own = addresses.filter(({ origin, pathname }) => origin === new URL(scope).origin && endings.test(pathname))
  return [...new Set(own.map(({ href }) => href))]
}
