import { readFileSync } from 'node:fs'

/** A font that shows another letter in the place of each of these, in an address of its own. */
export function otherLetters(letters: string, shown: string): string {
  const font = readFileSync('node_modules/dejavu-fonts-ttf/ttf/DejaVuSansMono.ttf')
  const entries = Array.from({ length: font.readUInt16BE(4) }, (_, place) => 12 + place * 16)
  const entry = entries.find((at) => font.toString('latin1', at, at + 4) === 'cmap')!
  const glyphs = glyphsIn(font, font.readUInt32BE(entry + 8))
  const codes = [...glyphs.keys()].sort((one, other) => one - other)
  // One group for each letter, which is the simplest of its forms.
  const groups = codes.flatMap((code) => {
    const at = letters.indexOf(String.fromCharCode(code))
    return [code, code, glyphs.get(at < 0 ? code : shown.charCodeAt(at))!]
  })
  const numbers = [16 + groups.length * 4, 0, codes.length, ...groups]
  const table = Buffer.alloc(16 + numbers.length * 4)
  table.set([0, 0, 0, 1, 0, 3, 0, 10, 0, 0, 0, 12, 0, 12])
  for (const [at, number] of numbers.entries()) table.writeUInt32BE(number, 16 + at * 4)
  const start = Math.ceil(font.length / 4) * 4
  font.writeUInt32BE(start, entry + 8)
  font.writeUInt32BE(table.length, entry + 12)
  return `data:font/ttf;base64,${Buffer.concat([font, Buffer.alloc(start - font.length), table]).toString('base64')}`
}

/** Of the letters that every keyboard has, as the table of that font has them in ranges. */
function glyphsIn(font: Buffer, table: number): Map<number, number> {
  const glyphs = new Map<number, number>()
  for (let place = 0; place < font.readUInt16BE(table + 2); place += 1) {
    const at = table + font.readUInt32BE(table + 8 + place * 8)
    if (font.readUInt16BE(at) !== 4) continue
    const size = font.readUInt16BE(at + 6)
    for (let range = at + 14; range < at + 14 + size; range += 2) {
      const [end, first, delta] = [range, range + size + 2, range + size * 2 + 2].map((one) => font.readUInt16BE(one))
      const offset = range + size * 3 + 2
      const away = font.readUInt16BE(offset)
      for (let code = Math.max(32, first!); code <= Math.min(126, end!); code += 1)
        glyphs.set(code, away ? font.readUInt16BE(offset + away + (code - first!) * 2) : (code + delta!) & 0xffff)
    }
  }
  return glyphs
}
