/**
 * Texts from before UTF-8 don't say how their letters are written. Read the wrong way, a Russian note is a row of accents:
 * nothing in it is broken, but no word is one. So each way is tried, and the letters that a language uses most tell which
 * one was right.
 */
interface Script {
  encodings: readonly string[]
  letters: RegExp
  /** Which share of its letters these usually are. */
  usual: number
}

const latin = { usual: 0.9 }
const chinese = {
  letters: /[的一是不了在人有我他这這中大来來上个個们們国國到说說时時要就出会會可也你对對年日月，。、：；]/gu,
  usual: 0.2,
}
const japanese = { letters: /[\p{Script=Hiragana}ーンスルトクイ、。]/gu, usual: 0.5 }

const scripts: readonly Script[] = [
  { encodings: ['windows-1252'], letters: /[äöüßéèêëàâçîïôûùñíóúáãõæøåÄÖÜÉ€’“”„–—…«»°§¿¡ªº·]/g, ...latin },
  { encodings: ['windows-1250'], letters: /[ąćęłńóśźżčřšžěůýáíéúďťňôäöüőűŁŚŻŽČŠ„”–]/g, ...latin },
  { encodings: ['windows-1254'], letters: /[ığşçöüİĞŞÇÖÜ’“”–]/g, ...latin },
  { encodings: ['windows-1251', 'koi8-r', 'ibm866'], letters: /[оеаинтсрвлкмдпуі]/g, usual: 0.75 },
  { encodings: ['windows-1253'], letters: /[αοιετσνηυρπκμλςάέίόήώύ]/g, usual: 0.85 },
  { encodings: ['windows-1255'], letters: /[יוהלאתמרשנבםןד]/g, usual: 0.8 },
  { encodings: ['windows-1256'], letters: /[اليمنوتربعهدسفةكقحأ]/g, usual: 0.85 },
  { encodings: ['shift_jis', 'euc-jp'], ...japanese },
  { encodings: ['gb18030', 'big5'], ...chinese },
  { encodings: ['euc-kr'], letters: /[이다의는에을가한고로지를은도서하사기리어]/g, usual: 0.3 },
]

const foreign = /[^\p{ASCII}\s]/gu
/** What no text has: a letter of another script in the middle of a Latin word, and signs for a printer. */
const odd = /(?<=[a-z])[^\p{ASCII}\p{Script=Latin}\p{P}\p{S}\p{Zs}]|[^\P{Cc}\t\n\r]|\p{Co}/gu

/** The name of the encoding in which the beginning of a text makes most sense. */
export function oldEncodingOf(start: Uint8Array): string {
  let best = { encoding: 'windows-1252', score: 0.3 }
  for (const { encodings, letters, usual } of scripts) {
    for (const encoding of encodings) {
      const text = decoded(start, encoding)
      const count = text?.match(foreign)?.length ?? 0
      if (!text || count === 0) continue
      const found = (text.match(letters)?.length ?? 0) / count
      const score = Math.min(1, found / usual) - (3 * (text.match(odd)?.length ?? 0)) / count - crowded(text, encoding)
      if (score > best.score) best = { encoding, score }
    }
  }
  return best.encoding
}

/** In languages with Latin letters most of these have no accent, and hardly any word has five in a row. */
function crowded(text: string, encoding: string): number {
  const isLatin = /125[024]/.test(encoding)
  const plain = text.match(/[a-z]/gi)?.length ?? 0
  return isLatin && ((text.match(foreign)?.length ?? 0) > plain * 0.6 || /(?:(?![a-zA-Z])\p{L}){5}/u.test(text)) ? 1 : 0
}

/** The cut may have split a letter, which the stream keeps back. Null for bytes that it has no letters for. */
function decoded(bytes: Uint8Array, encoding: string): string | null {
  try {
    return new TextDecoder(encoding, { fatal: true }).decode(bytes, { stream: true })
  } catch {
    return null
  }
}

/** The bytes of a text in such an encoding, or the first letter that it doesn't have. */
export function encodedIn(encoding: string, text: string): Uint8Array<ArrayBuffer> | string {
  if (encoding.startsWith('utf-16')) return inPairs(text, encoding === 'utf-16le')
  const codes = codesOf(encoding)
  const bytes: number[] = []
  for (const letter of text) {
    const code = codes.get(letter)
    if (!code) return letter
    bytes.push(...code)
  }
  return new Uint8Array(bytes)
}

/** With the mark before it that such files have. */
function inPairs(text: string, isLittle: boolean): Uint8Array<ArrayBuffer> {
  const marked = `\uFEFF${text}`
  const view = new DataView(new ArrayBuffer(marked.length * 2))
  for (let at = 0; at < marked.length; at += 1) view.setUint16(at * 2, marked.charCodeAt(at), isLittle)
  return new Uint8Array(view.buffer)
}

/** Browsers read all encodings and write one, so what each letter is follows from what one byte, or two, are read as. */
function codesOf(encoding: string): Map<string, readonly number[]> {
  const codes = new Map<string, readonly number[]>()
  const decoder = new TextDecoder(encoding)
  // Some letters have two codes there.
  const isLastRight = encoding === 'big5'
  const add = (code: readonly number[]) => {
    const letter = decoder.decode(Uint8Array.from(code))
    if ([...letter].length === 1 && letter !== '\uFFFD' && (isLastRight || !codes.has(letter))) codes.set(letter, code)
  }
  const all = Array.from({ length: 256 }, (_, byte) => byte)
  for (const byte of all) add([byte])
  if (codes.size < 200) for (const lead of all.slice(0x80)) for (const trail of all.slice(0x40)) add([lead, trail])
  return codes
}
