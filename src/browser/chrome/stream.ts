/*
 * Keeps one port to the extension and sends the stream commands over it. Each command waits in a
 * map under its own id until a result with that id, the time limit or the end of the port settles
 * it. Pictures and status messages belong to no command and go to whichever hearer is set.
 * connectPort has to come first, as a command without a port is refused.
 */
import { actions, ChromeError, type ParamsOf } from '#browser/chrome/actions'
import {
  configuredId,
  type ExtensionPort,
  isAvailable,
  isConfigured,
  messaging,
  readReply,
  SEND_TIMEOUT_MS19,
  withoutGaps,
} from '#browser/chrome/transport'
import { guard } from '#core/guard'
import { recordOf } from '#rules/record'
import { messageOf } from '#rules/text'

/** The lasting connection to the extension, over which the moving picture of a tab comes. */
type Hear = (message: Record<string, unknown>) => void

/**
 * Whoever settles an entry also clears its timer and takes it out of the map, so nothing is left
 * to answer twice.
 */
interface Waiting {
  resolve(answer: object): void
  reject(error: unknown): void
  timer: ReturnType<typeof setTimeout>
}

let port: ExtensionPort | null = null
let sequence = 0
const waiting = new Map<string, Waiting>()
const hearers: { frame: Hear | null; status: Hear | null } = { frame: null, status: null }

/**
 * Only one hearer at a time: a new one replaces the last, and anything but a function removes it.
 */
export const onFrame = (hear?: unknown): void => {
  hearers.frame = typeof hear === 'function' ? (hear as Hear) : null
}
export const onStreamStatus = (hear?: unknown): void => {
  hearers.status = typeof hear === 'function' ? (hear as Hear) : null
}

/** True as soon as there is one. When the extension has gone to sleep, the next call wakes it. */
export async function connectPort(): Promise<true> {
  if (!isConfigured()) throw new ChromeError('extension_id_missing', 'No extension ID saved yet.')
  const runtime = messaging()
  if (!isAvailable() || !runtime?.connect)
    throw new ChromeError('extension_unavailable', 'This browser has no extension runtime.')
  // A second call keeps the open port and adds no further listeners.
  if (port) return true
  try {
    const opened = runtime.connect(configuredId())
    opened.onMessage.addListener(receive)
    opened.onDisconnect.addListener(() => {
      // Chrome complains in the console of a reason that nobody has looked at.
      void runtime.lastError
      closed(opened)
    })
    port = opened
  } catch (error) {
    throw new ChromeError('extension_unreachable', messageOf(error) || 'The stream connection could not be opened.')
  }
  return true
}

export function disconnectPort(): void {
  // The port is forgotten before it is closed, so from here on a command is refused and
  // connectPort opens a new one.
  const open = port
  port = null
  if (open) guard('Closing the connection to the extension', () => open.disconnect(), undefined)
}

function closed(which: ExtensionPort): void {
  // What has been opened since is another one.
  if (port !== which) return
  port = null
  for (const [id, { reject, timer }] of waiting) {
    clearTimeout(timer)
    waiting.delete(id)
    reject(new ChromeError('extension_unreachable', 'The stream connection closed.'))
  }
}

function receive(message: unknown): void {
  const told = recordOf(message)
  const { type, requestId } = told
  if (type === 'vexora-frame') guard('Taking a picture of a tab', () => hearers.frame?.(told), undefined)
  if (type === 'vexora-stream-status' || type === 'vexora-status')
    guard('Hearing how the picture of a tab stands', () => hearers.status?.(told), undefined)
  if (type !== 'vexora-result' || typeof requestId !== 'string') return
  const asked = waiting.get(requestId)
  // An answer that comes after the time limit finds no entry any more and is dropped.
  if (!asked) return
  clearTimeout(asked.timer)
  waiting.delete(requestId)
  try {
    // readReply may throw, and the caller then gets that error as the rejection of its command.
    asked.resolve(readReply(told))
  } catch (error) {
    asked.reject(error)
  }
}

type StreamAction = 'startStream' | 'stopStream' | 'pauseStream' | 'resumeStream'

async function sendThere<Name extends StreamAction>(action: Name, params: ParamsOf<Name>): Promise<object> {
  const open = port
  if (!open) throw new ChromeError('stream_needs_port', 'Open the stream connection first (connectPort).')
  sequence += 1
  // The counter keeps ids apart within one millisecond: the third command gets “p110-3-” and the
  // time.
  const requestId = `p110-${sequence}-${Date.now()}`
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => {
      waiting.delete(requestId)
      reject(new ChromeError('extension_unreachable', 'The extension did not answer in time.'))
    }, SEND_TIMEOUT_MS19)
    // The entry is there before the message leaves, so that no answer can miss it.
    waiting.set(requestId, { resolve, reject, timer })
    try {
      open.postMessage({ type: 'vexora-command', action, params: withoutGaps(params), requestId })
    } catch (error) {
      clearTimeout(timer)
      waiting.delete(requestId)
      reject(new ChromeError('extension_unreachable', messageOf(error) || 'The stream connection could not send.'))
    }
  })
}

type Given<Name extends StreamAction> = Parameters<(typeof actions)[Name]['ask']>

/**
 * Being async, this turns whatever `ask` throws into a rejection as well, so callers have one way
 * to catch. The same goes for the three below.
 */
export const startStream = async (...given: Given<'startStream'>): Promise<object> =>
  sendThere('startStream', actions.startStream.ask(...given))
export const stopStream = async (...given: Given<'stopStream'>): Promise<object> =>
  sendThere('stopStream', actions.stopStream.ask(...given))
export const pauseStream = async (...given: Given<'pauseStream'>): Promise<object> =>
  sendThere('pauseStream', actions.pauseStream.ask(...given))
export const resumeStream = async (...given: Given<'resumeStream'>): Promise<object> =>
  sendThere('resumeStream', actions.resumeStream.ask(...given))
