/** Sockets can't be held from outside, so a page or worker that has one asks by this name. */
export const socketName = 'vexoraSocket'

/**
 * Runs in each page and worker before its own scripts. What it says over a socket waits for an answer while the assistant works
 * there, and a form that would open a window of its own stays, since it would be gone before anybody could look into it.
 */
export function holdSockets(name: string): void {
  const page = globalThis as unknown as Record<string, unknown> & { vexoraIsShut?: boolean }
  const ask = page[name] as (url: string, message: string) => Promise<boolean>
  const { send } = WebSocket.prototype
  WebSocket.prototype.send = function (message) {
    if (!page.vexoraIsShut) return send.call(this, message)
    const isText = typeof message === 'string' || message instanceof Blob
    const text = isText ? String(message) : new TextDecoder().decode(message)
    // The page may go on writing into the same bytes.
    const own = isText ? message : new Blob([message as ArrayBuffer])
    void ask(this.url, text).then((may) => {
      if (may && this.readyState === WebSocket.OPEN) send.call(this, own)
    })
  }
  if (!('document' in globalThis)) return
  const keep = (form: HTMLFormElement) => {
    const isHere = /^(?:_self|_parent|_top)?$/.test(form.target)
    const isFrame = Array.from(document.getElementsByTagName('iframe')).some(({ name }) => name === form.target)
    if (page.vexoraIsShut && !isHere && !isFrame) form.target = '_self'
  }
  addEventListener('submit', ({ target }) => keep(target as HTMLFormElement), true)
  const { submit } = HTMLFormElement.prototype
  HTMLFormElement.prototype.submit = function () {
    keep(this)
    submit.call(this)
  }
}

export function shutPage(isShut: boolean): void {
  ;(globalThis as { vexoraIsShut?: boolean }).vexoraIsShut = isShut
}
