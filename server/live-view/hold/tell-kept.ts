/** Where pages tell what they put into their site's database or its cookies, which the browser tells of no better. */
export const keptName = 'vexoraKept'

/** Runs in each page before its own scripts, and tells what the next page may find there, and send. */
export function tellKept(name: string): void {
  const page = globalThis as { vexoraIsShut?: boolean }
  const tell: (text: string, isCookie?: boolean) => Promise<void> = Reflect.get(globalThis, name)
  // No browser keeps a longer one.
  const tellCookie = (text: string) => {
    if (page.vexoraIsShut) void tell(text.slice(0, 5000), true).catch(() => undefined)
  }
  const cookie = Object.getOwnPropertyDescriptor(Document.prototype, 'cookie')!
  Object.defineProperty(Document.prototype, 'cookie', {
    ...cookie,
    set(given) {
      // What is read twice may say two things.
      const text = `${given}`
      cookie.set!.call(this, text)
      tellCookie(text)
    },
  })
  const store: Record<string, (cookie: object) => unknown> | undefined = Reflect.get(
    globalThis as object,
    'CookieStore',
  )?.prototype
  for (const how of ['set', 'delete']) {
    const change = store?.[how]
    if (!change) continue
    store[how] = function (given: unknown, text?: unknown) {
      const own = typeof given === 'object' ? { ...given } : { name: given, value: text }
      const { name, value = '' } = own as { name?: unknown; value?: unknown }
      const cookie = { ...own, name: `${name}`, ...(how === 'set' && { value: `${value}` }) }
      tellCookie(how === 'set' ? `${cookie.name}=${cookie.value}` : `${cookie.name}=; max-age=0`)
      return change.call(this, cookie)
    }
  }
  for (const how of ['add', 'put'] as const) {
    const keep = IDBObjectStore.prototype[how]
    IDBObjectStore.prototype[how] = function (value, ...key) {
      const request = keep.call(this, value, ...key)
      try {
        if (page.vexoraIsShut) void tell(JSON.stringify(value).slice(0, 10_000)).catch(() => undefined)
      } catch {
        // What can't be written as text is no message for a server.
      }
      return request
    }
  }
}

/** Where a page tells what stands there when it has come, and before it leads on. Then, or once it has closed, nobody can ask it any more. */
export const wordsName = 'vexoraWords'

/** Runs in each page before its own scripts. */
export function tellWords(name: string): void {
  const page = globalThis as { vexoraIsShut?: boolean; navigation?: EventTarget }
  const tell: (text: string, url: string) => Promise<void> = Reflect.get(globalThis, name)
  // As long as its own scripts can't have changed them.
  const { apply } = Reflect
  const { setTimeout: after } = globalThis
  const bodyOf = Object.getOwnPropertyDescriptor(Document.prototype, 'body')!.get!
  const textOf = Object.getOwnPropertyDescriptor(HTMLElement.prototype, 'innerText')!.get!
  const wordsNow = () => {
    const body = apply(bodyOf, document, [])
    return body ? apply(textOf, body, []) : ''
  }
  const tellNow = (words = wordsNow()) => tell(words, location.href).catch(() => undefined)
  /** What leads on may wait for whoever reads it, and “Watch” may have become “Buy” by then. */
  const waiting = { every: 250, most: 400 }
  let times = 0
  const tellAnew = (told: string) => {
    const words = wordsNow()
    if (words !== told) void tellNow(words)
    times -= 1
    if (times > 0) after(tellAnew, waiting.every, words)
  }
  page.navigation?.addEventListener('navigate', (event) => {
    const isLeft = !(event as Event & { destination: { sameDocument: boolean } }).destination.sameDocument
    if (!isLeft || !page.vexoraIsShut || window !== top) return
    const words = wordsNow()
    void tellNow(words)
    if (times <= 0) after(tellAnew, waiting.every, words)
    times = waiting.most
  })
  // A window may close at any moment, and what it says then comes too late. One that closes by itself does so once that was heard.
  for (const moment of ['DOMContentLoaded', 'load']) addEventListener(moment, () => window === top && void tellNow())
  const { close } = window
  window.close = () => {
    if (page.vexoraIsShut && window === top) void tellNow().then(() => close.call(window))
    else close.call(window)
  }
}
