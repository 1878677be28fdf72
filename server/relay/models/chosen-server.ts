import { connect } from 'node:net'
import { shape } from '#core/readers'
import type { ConnectedServer } from '#rules/wire/model-routes'
import { PATIENCE } from '#rules/wire/patience'
import type { Secrets } from '../../secrets'
import { stored } from '../../stored'

/** A server for one kind of work: it answers, listens, or makes pictures or videos. */
export interface Server {
  url: string
  key: string
  /** Empty: the one that fits best of those that it offers. */
  model: string
  /** Somebody has named it for this work. */
  isSet?: boolean
  /** When its key was typed on the page. */
  since?: number | undefined
}

/**
 * Who does the work now: the server that was named for it where Vexora is started, else the one that was connected on the
 * page, else the usual one.
 */
export interface Chosen {
  /** It was named for this work alone where Vexora is started. Nobody changes that from the page. */
  isSet: boolean
  now(): Server | null
  from(): ConnectedServer['from']
  keep(server: Server): void
  forget(): void
}

const readKept = shape<Server>(() => ({ url: '', key: '', model: '' }))

export function chosenServer(secrets: Secrets, name: string, usual: Server | null): Chosen {
  const isSet = usual?.isSet === true
  const kept = () => {
    const found = isSet ? null : stored(secrets.use(name), readKept)
    return found?.url ? { ...found, isSet: true } : null
  }
  return {
    isSet,
    now: () => kept() ?? usual,
    from: () => (kept() ? 'page' : usual ? 'environment' : 'nowhere'),
    keep: ({ url, key, model, since = Date.now() }) => secrets.put(name, JSON.stringify({ url, key, model, since })),
    forget: () => void secrets.remove(name),
  }
}

/** Whether somebody opens the door there, however long the answer takes. */
export async function isListening(url: string): Promise<boolean> {
  const { hostname, port, protocol } = new URL(url)
  const socket = connect(Number(port) || (protocol === 'https:' ? 443 : 80), hostname.replace(/^\[(.*)\]$/, '$1'))
  const timer = setTimeout(() => socket.destroy(), PATIENCE.relay.list)
  return new Promise<boolean>((tell) => {
    socket
      .on('connect', () => tell(true))
      .on('error', () => tell(false))
      .on('close', () => tell(false))
  }).finally(() => {
    clearTimeout(timer)
    socket.destroy()
  })
}
