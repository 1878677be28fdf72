import { createDecipheriv, createECDH, createHmac, randomBytes } from 'node:crypto'

/** A device with its push service: it takes what is sent to it, and reads it as a browser does. */
export interface PushedDevice {
  /** What the page sends to `/push/subscribe`. */
  subscription: { endpoint: string; keys: { p256dh: string; auth: string } }
  /** What has arrived, the oldest first. */
  got: { t: string; notification: { title: string; body: string; navigate: string } }[]
  /** The status with which the service answers. */
  take(body: Buffer, headers: Record<string, string>): number
  /** What it answers until told otherwise. */
  status: number
}

export function pushedDevice(name: string): PushedDevice {
  const own = createECDH('prime256v1')
  own.generateKeys()
  const auth = randomBytes(16)
  const device: PushedDevice = {
    subscription: {
      endpoint: `https://push.example/${name}`,
      keys: { p256dh: own.getPublicKey('base64url'), auth: auth.toString('base64url') },
    },
    got: [],
    status: 201,
    take(body, headers) {
      if (!/^vapid t=.+, k=.+/.test(headers.Authorization ?? '') || !headers.TTL) return 401
      if (device.status === 201) device.got.push(JSON.parse(opened(body)))
      return device.status
    },
  }

  /** The one form that all browsers know (RFC 8291). */
  function opened(body: Buffer): string {
    const salt = body.subarray(0, 16)
    const sender = body.subarray(21, 21 + body[20]!)
    const secret = own.computeSecret(sender)
    const about = Buffer.concat([Buffer.from('WebPush: info\0'), own.getPublicKey(), sender])
    const key = derive(salt, derive(auth, secret, about, 32), Buffer.from('Content-Encoding: aes128gcm\0'), 16)
    const nonce = derive(salt, derive(auth, secret, about, 32), Buffer.from('Content-Encoding: nonce\0'), 12)
    const sealed = body.subarray(21 + sender.length)
    const cipher = createDecipheriv('aes-128-gcm', key, nonce)
    cipher.setAuthTag(sealed.subarray(-16))
    const text = Buffer.concat([cipher.update(sealed.subarray(0, -16)), cipher.final()])
    return text.subarray(0, text.lastIndexOf(2)).toString()
  }

  return device
}

function derive(salt: Buffer, secret: Buffer, about: Buffer, length: number): Buffer {
  const key = createHmac('sha256', salt).update(secret).digest()
  return createHmac('sha256', key)
    .update(about)
    .update(Buffer.from([1]))
    .digest()
    .subarray(0, length)
}
