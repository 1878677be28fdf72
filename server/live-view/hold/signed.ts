import { randomUUID } from 'node:crypto'

/**
 * A page may answer its own question in our place, and tell us other words than it says then. So a yes is a sign that holds for these very words, and once.
 * Whoever makes one has to know the secret.
 */
export interface Signs {
  /** Of each question another one. */
  mark(): string
  isYes(answer: unknown, mark: string, url: string, message?: string, protocols?: string): boolean
}

const secret = randomUUID()
/** For each page and worker, before its own scripts. */
export const signsScript = `(${openSigns})('${secret}', ${openSign})`

const sign = openSign(secret)
export const signed = (may: boolean, ...said: readonly unknown[]): string =>
  may ? sign(...(said.map((one) => `${one ?? ''}`) as Parameters<Sign>)) : ''

type Sign = (mark: string, url: string, message: string, protocols: string) => string

function openSigns(secret: string, open: typeof openSign): Signs {
  const sign = open(secret)
  const own = Math.random()
  let last = 0
  return {
    mark() {
      last += 1
      return `${own} ${last}`
    },
    isYes: (answer, mark, url, message = '', protocols = '') => answer === sign(mark, url, message, protocols),
  }
}

/**
 * Runs on both sides. The scripts of a page may change whatever belongs to all texts and lists, so nothing of that is called. It is what others call SHA-256, of
 * the code of each letter.
 */
function openSign(secret: string): Sign {
  const { apply } = Reflect
  const { charCodeAt } = String.prototype
  const Numbers = Uint32Array
  const roots = new Numbers(64)
  const start = new Numbers(8)
  const partOf = (root: number) => (root - Math.floor(root)) * 2 ** 32
  for (let prime = 2, found = 0; found < 64; prime += 1) {
    let by = 2
    while (prime % by) by += 1
    if (by < prime) continue
    if (found < 8) start[found] = partOf(prime ** (1 / 2))
    roots[found] = partOf(prime ** (1 / 3))
    found += 1
  }
  const turned = (word: number, by: number) => (word >>> by) | (word << (32 - by))
  const signOf = (text: string) => {
    const { length } = text
    const all = new Numbers((((length * 2 + 8) >> 6) + 1) * 16)
    for (let at = 0; at < length; at += 1) all[at >> 1]! |= apply(charCodeAt, text, [at]) << (at % 2 ? 0 : 16)
    all[length >> 1]! |= 0x8000 << (length % 2 ? 0 : 16)
    all[all.length - 1] = length * 16
    const sum = new Numbers(8)
    const now = new Numbers(8)
    const words = new Numbers(64)
    for (let at = 0; at < 8; at += 1) sum[at] = start[at]!
    for (let from = 0; from < all.length; from += 16) {
      for (let at = 0; at < 8; at += 1) now[at] = sum[at]!
      for (let at = 0; at < 64; at += 1) {
        const far = words[at - 15]!
        const near = words[at - 2]!
        words[at] =
          at < 16
            ? all[from + at]!
            : words[at - 16]! +
              (turned(far, 7) ^ turned(far, 18) ^ (far >>> 3)) +
              words[at - 7]! +
              (turned(near, 17) ^ turned(near, 19) ^ (near >>> 10))
        const first = now[0]!
        const fifth = now[4]!
        const added =
          now[7]! +
          (turned(fifth, 6) ^ turned(fifth, 11) ^ turned(fifth, 25)) +
          ((fifth & now[5]!) ^ (~fifth & now[6]!)) +
          roots[at]! +
          words[at]!
        const more =
          (turned(first, 2) ^ turned(first, 13) ^ turned(first, 22)) +
          ((first & now[1]!) ^ (first & now[2]!) ^ (now[1]! & now[2]!))
        for (let place = 7; place > 0; place -= 1) now[place] = now[place - 1]!
        now[4]! += added
        now[0] = added + more
      }
      for (let at = 0; at < 8; at += 1) sum[at]! += now[at]!
    }
    let sign = ''
    for (let at = 0; at < 8; at += 1) sign += `${sum[at]} `
    return sign
  }
  return (mark, url, message, protocols) =>
    signOf(
      secret +
        signOf(`${secret} ${url.length} ${message.length} ${protocols.length} ${url}${message}${protocols}${mark}`),
    )
}
