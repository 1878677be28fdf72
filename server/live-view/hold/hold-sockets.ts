import { type KeptForm, opensWindow } from './hold-windows'
import type { Signs } from './signed'

/** Sockets can't be held from outside, so a page or worker that has one asks by this name. */
export const socketName = 'vexoraSocket'
/** How a message in bytes begins, as it is told to whoever can unpack it. */
export const inBytes = 'data:;base64,'

/**
 * Runs in each page and worker before its own scripts. What it says over a socket waits for an answer, and while the assistant works there a form
 * that would open a window of its own stays, since it would be gone before anybody could look into it.
 */
export function holdSockets(name: string, signs?: Signs, isApart = opensWindow): void {
  const isOutside = signs !== undefined
  const page = globalThis as unknown as Record<string, unknown> & { vexoraIsShut?: boolean }
  const ask = page[name] as (url: string, message: string, protocols?: string, mark?: string) => Promise<unknown>
  const { send } = WebSocket.prototype
  // The page may put others in their place, and hear of what is called by them.
  const { apply } = Reflect
  const { Blob, btoa, TextDecoder, Uint8Array: Bytes } = globalThis
  const { arrayBuffer: read } = Blob.prototype
  const { decode } = TextDecoder.prototype
  const { fromCharCode } = String
  /** Whoever is asked outside of the page may find that it is packed. */
  const textOf = (bytes: Uint8Array) => {
    if (!isOutside) return apply(decode, new TextDecoder(), [bytes])
    let signs = ''
    for (let at = 0; at < bytes.length; at += 1) signs += fromCharCode(bytes[at]!)
    return `data:;base64,${btoa(signs)}`
  }
  const tell = async (socket: WebSocket, message: string | Blob, known?: string) => {
    const text = known ?? textOf(new Bytes(await apply(read, message, [])))
    const { url } = socket
    const mark = signs?.mark() ?? ''
    const answer = await ask(url, text, '', mark)
    const may = signs ? signs.isYes(answer, mark, url, text) : answer
    if (may && socket.readyState === WebSocket.OPEN) apply(send, socket, [message])
  }
  WebSocket.prototype.send = function (message) {
    if (!isOutside && !page.vexoraIsShut) return void apply(send, this, [message])
    if (typeof message !== 'object') {
      // What is read twice may say two things.
      const text = `${message}`
      return void tell(this, text, text).catch(() => undefined)
    }
    if (message instanceof Blob) return void tell(this, message).catch(() => undefined)
    const bytes = ArrayBuffer.isView(message)
      ? new Bytes(message.buffer, message.byteOffset, message.byteLength)
      : new Bytes(message)
    // The page may go on writing into the same bytes.
    void tell(this, new Blob([bytes as Uint8Array<ArrayBuffer>]), textOf(bytes)).catch(() => undefined)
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
