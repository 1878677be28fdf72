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
  const page = globalThis as { vexoraIsShut?: boolean }
  const ask: (url: string, message: string, protocols?: string, mark?: string) => Promise<unknown> = Reflect.get(
    globalThis,
    name,
  )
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
  const bytesOf = ({ buffer, byteOffset, byteLength }: ArrayBufferView) => new Bytes(buffer, byteOffset, byteLength)
  const tell = async (socket: WebSocket, message: string | Uint8Array<ArrayBuffer>) => {
    const text = typeof message === 'string' ? message : textOf(message)
    const { url } = socket
    const mark = signs?.mark() ?? ''
    const answer = await ask(url, text, '', mark)
    const may = signs ? signs.isYes(answer, mark, url, text) : answer
    if (may && socket.readyState === WebSocket.OPEN) apply(send, socket, [message])
  }
  const tellAll = async (socket: WebSocket, message: Blob) => tell(socket, new Bytes(await apply(read, message, [])))
  WebSocket.prototype.send = function (message) {
    if (!isOutside && !page.vexoraIsShut) return void apply(send, this, [message])
    // What is read twice may say two things.
    const told =
      typeof message !== 'object'
        ? tell(this, `${message}`)
        : message instanceof Blob
          ? tellAll(this, message)
          : // The page may go on writing into the same bytes.
            tell(this, new Bytes(ArrayBuffer.isView(message) ? bytesOf(message) : new Bytes(message)))
    void told.catch(() => undefined)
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
