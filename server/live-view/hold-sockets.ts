import { type KeptForm, opensWindow } from './hold-windows'

/** Sockets can't be held from outside, so a page or worker that has one asks by this name. */
export const socketName = 'vexoraSocket'

/**
 * Runs in each page and worker before its own scripts. What it says over a socket waits for an answer, and while the assistant works there a form
 * that would open a window of its own stays, since it would be gone before anybody could look into it.
 */
export function holdSockets(name: string, isOutside: boolean, isApart = opensWindow): void {
  const page = globalThis as unknown as Record<string, unknown> & { vexoraIsShut?: boolean }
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
  const keep = (form: KeptForm) => {
    if (!page.vexoraIsShut || !isApart(form)) return
    form.vexoraTarget = form.target
    form.target = '_self'
  }
  addEventListener('submit', ({ target }) => keep(target as KeptForm), true)
  const { submit } = HTMLFormElement.prototype
  HTMLFormElement.prototype.submit = function () {
    keep(this)
    submit.call(this)
  }
}

export function shutPage(isShut: boolean): void {
  ;(globalThis as { vexoraIsShut?: boolean }).vexoraIsShut = isShut
}
