/** As browsers show it: “müller.example”, and not “xn--mller-kva.example”. What can’t be read stays as it is. */
export const hostInLetters = (host: string): string =>
  host.replace(/(?<![^.])xn--([a-z\d-]+)/g, (part, packed: string) => lettersOf(packed) ?? part)

/** As RFC 3492 packs them: first the plain letters, then for each other one how far it is from the one before. */
function lettersOf(packed: string): string | undefined {
  const border = packed.lastIndexOf('-')
  const signs = Array.from(border > 0 ? packed.slice(0, border) : '', (sign) => sign.codePointAt(0)!)
  let [code, at, bias] = [128, 0, 72]
  for (let from = border + 1; from < packed.length; ) {
    const before = at
    for (let weight = 1, place = 36; ; place += 36) {
      const digit = '0123456789abcdefghijklmnopqrstuvwxyz'.indexOf(packed[from] ?? ' ')
      if (digit < 0) return undefined
      from += 1
      const value = digit < 10 ? digit + 26 : digit - 10
      const least = Math.min(Math.max(place - bias, 1), 26)
      at += value * weight
      if (value < least) break
      weight *= 36 - least
    }
    const count = signs.length + 1
    bias = biasAfter(at - before, count, before === 0)
    code += Math.floor(at / count)
    at %= count
    if (code > 0x10ffff) return undefined
    signs.splice(at, 0, code)
    at += 1
  }
  return String.fromCodePoint(...signs)
}

function biasAfter(step: number, count: number, isFirst: boolean): number {
  let left = Math.floor(step / (isFirst ? 700 : 2))
  left += Math.floor(left / count)
  let bias = 0
  for (; left > 455; bias += 36) left = Math.floor(left / 35)
  return bias + Math.floor((36 * left) / (left + 38))
}
