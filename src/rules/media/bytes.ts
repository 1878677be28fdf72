/**
 * What programs say in bytes, as plain data. Nothing in them says how they are written, but each way proves itself: all bytes have to fit, to the last one.
 * Undefined where none does.
 */
export const fromBytes = (bytes: Uint8Array): unknown => {
  const called = behindHead(bytes)
  for (const part of [bytes, behindLength(bytes), called])
    for (const read of part ? [packedIn, fieldsIn, topicsIn] : []) {
      const found = read(part!)
      if (found !== undefined) return found
    }
  return called && fieldsIn(called, 0, true)
}

const mostDepth = 20
/** Thrown thousands of times for a long text, so it is made once. */
const unfit = new Error('These bytes say something else.')

/** Reads on from where it was, and fails where nothing is left. */
function openReader(bytes: Uint8Array) {
  let at = 0
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length)
  const take = (size: number): number => {
    if (size < 0 || at + size > bytes.length) throw unfit
    at += size
    return at - size
  }
  return {
    isOver: () => at === bytes.length,
    left: () => bytes.length - at,
    byte: () => bytes[take(1)]!,
    part: (size: number) => bytes.subarray(take(size), at),
    number: (size: number) =>
      [1, 2, 4].includes(size)
        ? Number(`0x${Array.from(bytes.subarray(take(size), at), hex).join('')}`)
        : Number(view.getBigUint64(take(8))),
    whole: (size: number) => {
      const from = take(size)
      return size === 8
        ? Number(view.getBigInt64(from))
        : [view.getInt8.bind(view), view.getInt16.bind(view), view.getInt32.bind(view)][size >> 1]!(from)
    },
    broken: (size: number, isSmallFirst = false) => {
      const from = take(size)
      return size === 4 ? view.getFloat32(from, isSmallFirst) : view.getFloat64(from, isSmallFirst)
    },
    /** Seven digits in each byte, the small ones first. */
    long(): number {
      let sum = 0
      for (let place = 0; place < 10; place += 1) {
        const byte = this.byte()
        sum += (byte & 127) * 2 ** (7 * place)
        if (byte < 128) return sum
      }
      throw unfit
    },
  }
}
const hex = (byte: number) => byte.toString(16).padStart(2, '0')

const textIn = (bytes: Uint8Array): string => {
  const text = new TextDecoder().decode(bytes)
  if (text.includes('\ufffd')) throw unfit
  return text
}

/** Each thing has a sign before it that says what it is, and how long. A mere number or a short text may be anything. */
function packedIn(bytes: Uint8Array): unknown {
  const reader = openReader(bytes)
  const { byte, number, whole, broken, part } = reader
  const list = (size: number, depth: number) => Array.from({ length: fits(size) }, () => next(depth + 1))
  const pairs = (size: number, depth: number) =>
    Object.fromEntries(Array.from({ length: fits(size) }, () => [`${next(depth + 1)}`, next(depth + 1)]))
  const fits = (size: number) => {
    if (size > bytes.length) throw unfit
    return size
  }
  function next(depth = 0): unknown {
    if (depth > mostDepth) throw unfit
    const sign = byte()
    if (sign < 0x80) return sign
    if (sign >= 0xe0) return sign - 256
    if (sign < 0x90) return pairs(sign & 15, depth)
    if (sign < 0xa0) return list(sign & 15, depth)
    if (sign < 0xc0) return textIn(part(sign & 31))
    const size = 2 ** (sign & 3)
    if (sign === 0xc0) return null
    if (sign === 0xc2 || sign === 0xc3) return sign === 0xc3
    if (sign >= 0xc4 && sign <= 0xc6) return inBytes(part(number(size)))
    if (sign >= 0xc7 && sign <= 0xc9) return inBytes(part(number(2 ** (sign - 0xc7)) + 1))
    if (sign === 0xca || sign === 0xcb) return broken(sign === 0xca ? 4 : 8)
    if (sign >= 0xcc && sign <= 0xcf) return number(size)
    if (sign >= 0xd0 && sign <= 0xd3) return whole(size)
    if (sign >= 0xd4 && sign <= 0xd8) return inBytes(part(2 ** (sign - 0xd4) + 1))
    if (sign >= 0xd9 && sign <= 0xdb) return textIn(part(number(2 ** (sign - 0xd9))))
    if (sign === 0xdc || sign === 0xdd) return list(number(sign === 0xdc ? 2 : 4), depth)
    if (sign === 0xde || sign === 0xdf) return pairs(number(sign === 0xde ? 2 : 4), depth)
    throw unfit
  }
  return wholeOf(() => {
    const found = next()
    return reader.isOver() && typeof found === 'object' ? found : undefined
  })
}
const inBytes = (bytes: Uint8Array) => fromBytes(bytes) ?? (wholeOf(() => plainIn(bytes)) || '…')

/** Fields with a number in the place of a name, as in protocol buffers. Where no text is among them they may be anything, unless what stands before them proves it. */
function fieldsIn(bytes: Uint8Array, depth = 0, isProven = false): unknown {
  return wholeOf(() => {
    const reader = openReader(bytes)
    const all: Record<string, unknown[]> = {}
    let hasText = isProven
    while (!reader.isOver()) {
      const sign = reader.long()
      const [name, kind] = [Math.floor(sign / 8), sign % 8]
      if (name < 1 || name > 10_000) return undefined
      let value: unknown
      if (kind === 0) value = reader.long()
      else if (kind === 1) value = reader.broken(8, true)
      else if (kind === 5) value = reader.broken(4, true)
      else if (kind === 2) {
        const part = reader.part(reader.long())
        const text = wholeOf(() => plainIn(part))
        const inner = text === undefined && depth < mostDepth ? fieldsIn(part, depth + 1, isProven) : undefined
        hasText ||= inner !== undefined || /\p{L}{3}/u.test(text ?? '')
        value = text ?? inner ?? '…'
      } else return undefined
      all[`field ${name}`] = [...(all[`field ${name}`] ?? []), value]
    }
    return hasText ? all : undefined
  })
}
/** So machines tell each other what is new, each by its topic: they want to hear of it, or say it themselves. */
function topicsIn(bytes: Uint8Array): unknown {
  return wholeOf(() => {
    const reader = openReader(bytes)
    const { byte, number, part } = reader
    const sign = byte()
    const kind = sign >> 4
    const isBare = kind > 3 && kind !== 8 && kind !== 10
    if (reader.long() !== bytes.length - (bytes.length > 129 ? 3 : 2) || isBare) return undefined
    const text = () => plainIn(part(number(2)))
    if (kind === 3) {
      const topic = text()
      if (sign & 6) number(2)
      return { topic, says: inBytes(part(reader.left())) }
    }
    if (kind === 1) return { [text()]: 'connect', ...(number(4) >= 0 && { name: text() }) }
    number(2)
    const topics: string[] = []
    while (!reader.isOver()) {
      topics.push(text())
      if (kind === 8) byte()
    }
    return topics.length > 0 ? { [kind === 8 ? 'listens to' : 'no longer listens to']: topics } : undefined
  })
}

function plainIn(bytes: Uint8Array): string {
  const text = textIn(bytes)
  if (/[^\P{C}\s]/u.test(text)) throw unfit
  return text
}

/** Over a socket some say first how long each message is. */
function behindLength(bytes: Uint8Array): Uint8Array | undefined {
  return wholeOf(() => {
    const reader = openReader(bytes)
    const part = reader.part(reader.long())
    return reader.isOver() ? part : undefined
  })
}
/** Calls that a browser can make begin with a sign, and a length of four bytes. */
function behindHead(bytes: Uint8Array): Uint8Array | undefined {
  return wholeOf(() => {
    const reader = openReader(bytes)
    if (reader.byte() !== 0) return undefined
    const part = reader.part(reader.number(4))
    return reader.isOver() ? part : undefined
  })
}

function wholeOf<Found>(read: () => Found): Found | undefined {
  try {
    return read()
  } catch (error) {
    if (error === unfit) return undefined
    throw error
  }
}
