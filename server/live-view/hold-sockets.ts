/** Sockets can't be held from outside, so a page or worker that has one asks by this name. */
export const socketName = 'vexoraSocket'

/**
 * Runs in each page and worker before its own scripts. What it says over a socket waits for an answer, and while the assistant works there a form
 * that would open a window of its own stays, since it would be gone before anybody could look into it.
 */
export function holdSockets(name: string, isOutside: boolean): void {
  const page = globalThis as unknown as Record<string, unknown> & { vexoraIsShut?: boolean; vexoraIsKept?: boolean }
  const ask = page[name] as (url: string, message: string) => Promise<boolean>
  const { send } = WebSocket.prototype
  // The page may put others in their place, and hear of what is called by them.
  const { apply } = Reflect
  const { text: read } = Blob.prototype
  const tell = async (socket: WebSocket, message: string | Blob, known?: string) => {
    const text = known ?? (await apply(read, message, []))
    if ((await ask(socket.url, text)) && socket.readyState === WebSocket.OPEN) apply(send, socket, [message])
  }
  WebSocket.prototype.send = function (message) {
    if (!isOutside && !page.vexoraIsShut) return void apply(send, this, [message])
    const isBytes = typeof message === 'object' && !(message instanceof Blob)
    // The page may go on writing into the same bytes.
    const own = isBytes ? new Blob([message as ArrayBuffer]) : message instanceof Blob ? message : `${message}`
    const text = isBytes ? new TextDecoder().decode(message) : typeof own === 'string' ? own : undefined
    void tell(this, own, text).catch(() => undefined)
  }
  if (!('document' in globalThis)) return
  const opensWindow = ({ target }: { target: string }) =>
    !/^(?:_self|_parent|_top)?$/.test(target) &&
    !Array.from(document.getElementsByTagName('iframe')).some(({ name }) => name === target)
  const keep = (form: HTMLFormElement) => {
    if (page.vexoraIsShut && opensWindow(form)) form.target = '_self'
  }
  const Address = URL
  const leadsElsewhere = (url: string | URL) => {
    try {
      const { protocol, host } = new Address(url, document.baseURI)
      return /^https?:$/.test(protocol) && host !== location.host
    } catch {
      return false
    }
  }
  const keepLink = (event: Event) => {
    const link = event.composedPath().find((one) => one instanceof HTMLAnchorElement)
    if (page.vexoraIsKept && link && opensWindow(link) && leadsElsewhere(link.href)) link.target = '_top'
  }
  addEventListener('click', keepLink, true)
  addEventListener('submit', ({ target }) => keep(target as HTMLFormElement), true)
  const { submit } = HTMLFormElement.prototype
  HTMLFormElement.prototype.submit = function () {
    keep(this)
    submit.call(this)
  }
  if (!isOutside) return
  const { open } = window
  const goOnceKept = (opened: Window & KeptPage, url: string) => {
    const go = () => {
      opened.location.href = url
    }
    try {
      if (!opened.vexoraIsKept) opened.vexoraGoOn = go
      else go()
    } catch {
      // It was there before, with a page of another site.
      go()
    }
  }
  // In a window, a worker that its site has left here would answer before anybody could hold what it tells: it stays empty until somebody does.
  window.open = (url, target = '_blank', features) => {
    if (!page.vexoraIsKept || !url || !opensWindow({ target }) || !leadsElsewhere(url))
      return open(url, target, features)
    // It is to know nothing of this page.
    if (/noopener|noreferrer/i.test(features ?? '')) return open(url, '_top')
    const opened = open('', target, features)
    if (opened) goOnceKept(opened, new Address(url, document.baseURI).href)
    return opened
  }
}

export function shutPage(isShut: boolean): void {
  ;(globalThis as { vexoraIsShut?: boolean }).vexoraIsShut = isShut
}

interface KeptPage {
  vexoraIsKept?: boolean
  /** Of a window: to the page that it was opened for. */
  vexoraGoOn?: (() => void) | undefined
}

export function keepPage(isKept: boolean): void {
  const page = globalThis as KeptPage
  const { vexoraGoOn: goOn } = page
  Object.assign(page, { vexoraIsKept: isKept, vexoraGoOn: undefined })
  goOn?.()
}
