import { relayBases76, relayUrl76 } from '#relay/nodes'

const made = /\/gen-media\/((?:sent-)?[\da-f]{32}\.[a-z\d]+)$/

/**
 * Out of a file that somebody else may have written, pictures come from here alone: any other server would learn that they are
 * seen. Empty for all others.
 */
export function onlyMadeHere(address: string): string {
  const here = madeFileHere(address)
  if (!URL.canParse(here, location.href)) return ''
  const { protocol, origin } = new URL(here, location.href)
  return protocol === 'data:' || origin === location.origin || made.test(here) ? here : ''
}

/**
 * A picture or video that the server has made, where this device reaches it: the one on which it was ordered may know the
 * server as "localhost".
 */
export function madeFileHere(address: string): string {
  const [, name] = made.exec(address) ?? []
  if (!name || !URL.canParse(address)) return address
  const { origin } = new URL(address)
  const isKnown = relayBases76().some((base) => URL.canParse(base) && new URL(base).origin === origin)
  return isKnown ? address : relayUrl76(`/gen-media/${name}`)
}
