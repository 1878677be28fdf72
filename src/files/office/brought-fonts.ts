import { guard } from '#core/guard'
import { type OfficePackage, relationsOf } from '#files/office/package'
import { readXml } from '#files/xml'

const table = 'word/fontTable.xml'
const mostBytes = 20_000_000

/** Fonts that a Word file brings along, by whose shapes it shows other words than are read in it. */
export async function fontsOfOthers(office: OfficePackage): Promise<Set<string>> {
  const found = new Set<string>()
  // Unit tests have no fonts of their own.
  const { fonts } = globalThis as { fonts?: FontFaceSet }
  if (typeof FontFace === 'undefined' || !office.has(table) || !fonts) return found
  const look = async () => {
    const { drawsOthers } = await import('#files/pdf/other-letters')
    for (const [place, { name, path, key }] of broughtBy(office).entries()) {
      const bytes = office.bytes(path, mostBytes)
      const face = bytes && new FontFace(`brought-${place}`, plain(bytes, key))
      // One that can't be read is drawn by nobody.
      if (!face || !(await face.load().catch(() => null))) continue
      fonts.add(face)
      if (drawsOthers(`brought-${place}`)) found.add(name)
      fonts.delete(face)
    }
  }
  await guard('Looking at the fonts of a Word file', look, undefined)
  return found
}

function broughtBy(office: OfficePackage): { name: string; path: string; key: string }[] {
  const paths = relationsOf(office, table)
  const brought: { name: string; path: string; key: string }[] = []
  let name = ''
  readXml(office.part(table), {
    open(tag, attributes) {
      if (tag === 'w:font') name = attributes['w:name'] ?? ''
      const path = /^w:embed(?:Regular|Bold|Italic|BoldItalic)$/.test(tag) && paths.get(attributes['r:id'] ?? '')?.path
      if (path) brought.push({ name, path, key: attributes['w:fontKey'] ?? '' })
    },
    text: () => {},
    close: () => {},
  })
  return brought
}

/** Word mixes the first 32 bytes with the font's key, from its end. */
function plain(bytes: Uint8Array, key: string): Uint8Array<ArrayBuffer> {
  const digits = (key.match(/[\da-f]{2}/gi) ?? []).map((pair) => Number.parseInt(pair, 16)).reverse()
  return Uint8Array.from(bytes, (byte, at) => (at < 32 && digits.length === 16 ? byte ^ digits[at % 16]! : byte))
}
