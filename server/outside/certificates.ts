import { createHash, generateKeyPairSync, type KeyObject, randomBytes, sign } from 'node:crypto'
import { isIP } from 'node:net'
import { createSecureContext, type SecureContext } from 'node:tls'

/** Whoever trusts it takes us for any site: for programs in a sandbox alone. */
export interface Authority {
  /** To be trusted, in the form that programs read. */
  pem: string
  /** What a server of this name shows. */
  for(host: string): SecureContext
}

/** Its key never leaves this process, and ends with it. */
export function openAuthority(): Authority {
  const [own, shown] = [newKeys(), newKeys()]
  const pem = certificate({ name: 'Vexora sandbox', isAuthority: true, of: own, by: own })
  const key = shown.privateKey.export({ type: 'pkcs8', format: 'pem' })
  const contexts = new Map<string, SecureContext>()
  return {
    pem,
    for(host) {
      const known = contexts.get(host)
      if (known) return known
      const context = createSecureContext({ key, cert: certificate({ name: host, of: shown, by: own }) + pem })
      contexts.set(host, context)
      return context
    },
  }
}

interface Keys {
  publicKey: KeyObject
  privateKey: KeyObject
}

const newKeys = (): Keys => generateKeyPairSync('ec', { namedCurve: 'P-256' })

const day = 24 * 60 * 60 * 1000

/** An X.509 certificate. Node.js reads them and makes none. */
function certificate(wanted: { name: string; isAuthority?: boolean; of: Keys; by: Keys }): string {
  const { name, isAuthority = false, of, by } = wanted
  const subject = isAuthority ? 'Vexora sandbox' : name.slice(0, 64)
  const extensions = [
    binding('551d13', sequence(...(isAuthority ? [yes] : []))),
    binding('551d0f', part(0x03, Buffer.from(isAuthority ? [2, 0x04] : [7, 0x80]))),
    extension('551d0e', part(0x04, idOf(of))),
    extension('551d23', sequence(part(0x80, idOf(by)))),
    ...(isAuthority ? [] : [extension('551d11', sequence(alternative(name)))]),
  ]
  const content = sequence(
    part(0xa0, number(Buffer.from([2]))),
    number(Buffer.concat([Buffer.from([1]), randomBytes(15)])),
    signature,
    named('Vexora sandbox'),
    sequence(time(Date.now() - day), time(Date.now() + 365 * day)),
    named(subject),
    of.publicKey.export({ type: 'spki', format: 'der' }),
    part(0xa3, sequence(...extensions)),
  )
  const signed = part(0x03, Buffer.from([0]), sign('sha256', content, by.privateKey))
  const lines = sequence(content, signature, signed).toString('base64').replace(/.{64}/g, '$&\n').trim()
  return `-----BEGIN CERTIFICATE-----\n${lines}\n-----END CERTIFICATE-----\n`
}

// The form in which certificates are written: a kind, a length and the content, one within the other.

function part(kind: number, ...contents: Uint8Array[]): Buffer {
  const content = Buffer.concat(contents)
  const { length } = content
  const size = length < 128 ? [length] : length < 256 ? [0x81, length] : [0x82, length >> 8, length & 255]
  return Buffer.concat([Buffer.from([kind, ...size]), content])
}

const sequence = (...parts: Uint8Array[]) => part(0x30, ...parts)
const number = (bytes: Uint8Array) => part(0x02, bytes)
const kind = (id: string) => part(0x06, Buffer.from(id, 'hex'))
const signature = sequence(kind('2a8648ce3d040302'))
const named = (name: string) => sequence(part(0x31, sequence(kind('550403'), part(0x0c, Buffer.from(name)))))
const yes = part(0x01, Buffer.from([0xff]))
const extension = (id: string, content: Uint8Array) => sequence(kind(id), part(0x04, content))
/** Who doesn't understand it has to refuse the certificate. */
const binding = (id: string, content: Uint8Array) => sequence(kind(id), yes, part(0x04, content))

const time = (at: number) =>
  part(
    0x17,
    Buffer.from(
      new Date(at)
        .toISOString()
        .slice(2)
        .replace(/\.\d+|[-:T]/g, ''),
    ),
  )

function idOf({ publicKey }: Keys): Buffer {
  return createHash('sha1')
    .update(publicKey.export({ type: 'spki', format: 'der' }))
    .digest()
}

function alternative(name: string): Buffer {
  if (isIP(name) === 4) return part(0x87, Buffer.from(name.split('.').map(Number)))
  return part(0x82, Buffer.from(name))
}
