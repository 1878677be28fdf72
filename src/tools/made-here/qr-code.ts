import qrcode from 'qrcode-generator'

const usualSide = 512
const [leastSide, mostSide] = [128, 2048]
/** Readers need so many light modules around the code. */
const quiet = 4
const longest = 2000

export type Level = 'L' | 'M' | 'Q' | 'H'

export interface QrGrid {
  /** From top to bottom, each row from left to right: 1 is dark. */
  grid: number[][]
  modules: number
  level: Level
  content: string
}

export interface QrPicture extends Omit<QrGrid, 'grid'> {
  blob: Blob
  filename: string
}

/**
 * "WIFI:T:WPA;S:Casa;P:…;;" and a contact are written for phones: people know them by their names. What else stands there is told too, since whoever
 * scans it calls that number, and reads that note.
 */
export function calledByPeople(content: string): string {
  const plain = (text: string) => text.replace(/\\(.)/g, '$1')
  const wifi =
    /^WIFI:(?:[TP]:(?:\\.|[^;\\])*;|H:(?:true|false)?;)*S:((?:\\.|[^;\\])*);(?:[TP]:(?:\\.|[^;\\])*;|H:(?:true|false)?;)*;?\s*$/i
  const [, network] = wifi.exec(content) ?? []
  if (network !== undefined) return `Wi-Fi ${plain(network)}`
  const [, card, fields] = /^(?:BEGIN:(VCARD)|MECARD:)([\s\S]*)$/i.exec(content) ?? []
  if (fields === undefined) return content
  const parts = fields.split(card ? /[\r\n]+(?![ \t])/ : /(?<!\\);/).map((part) => /^([^:]*):([\s\S]*)$/.exec(part))
  const isFull = parts.some((part) => part && /^FN/i.test(part[1]!))
  const told = parts.filter(
    (part) => part && !(isFull ? /^(?:VERSION|END|N)(?:;|$)/i : /^(?:VERSION|END)$/i).test(part[1]!),
  )
  return told.map((part) => plain(part![2]!).trim()).join(', ')
}

/** The text goes in exactly as it is. A text that doesn't fit makes this fail. */
export function buildGrid(content: string, level: Level = 'M'): QrGrid {
  if (!content.trim()) throw new Error('nothing to encode — the QR content is empty')
  if (content.length > longest) {
    throw new Error(`that text is too long for one QR code (${content.length} characters — the limit is ${longest})`)
  }
  qrcode.stringToBytes = (text) => Array.from(new TextEncoder().encode(text))
  const code = qrcode(0, level)
  code.addData(content, 'Byte')
  try {
    code.make()
  } catch {
    throw new Error('that text is too long for one QR code: its letters take more room than there is')
  }
  const places = Array.from({ length: code.getModuleCount() }, (_, place) => place)
  const grid = places.map((row) => places.map((column) => Number(code.isDark(row, column))))
  return { grid, modules: places.length, level, content }
}

/** Each module is a square of whole pixels, so that the picture is sharp and no larger than asked, if it can be. */
export function drawGridToCanvas(grid: readonly (readonly number[])[], side: number): HTMLCanvasElement {
  const total = grid.length + 2 * quiet
  const cell = Math.max(1, Math.floor(side / total))
  const canvas = document.createElement('canvas')
  canvas.width = canvas.height = cell * total
  const pen = canvas.getContext('2d')
  if (!pen) throw new Error('canvas 2d is unavailable')
  pen.fillStyle = '#ffffff'
  pen.fillRect(0, 0, canvas.width, canvas.height)
  pen.fillStyle = '#000000'
  for (const [row, modules] of grid.entries()) {
    for (const [column, isDark] of modules.entries()) {
      if (isDark) pen.fillRect((column + quiet) * cell, (row + quiet) * cell, cell, cell)
    }
  }
  return canvas
}

/** A QR code as a picture. Nothing of the text leaves the device. */
export async function generate({
  content,
  level,
  size = usualSide,
}: {
  content: string
  level?: Level
  size?: number
}): Promise<QrPicture> {
  const side = Number.isFinite(size) ? Math.min(mostSide, Math.max(leastSide, Math.floor(size))) : usualSide
  const { grid, ...about } = buildGrid(content, level)
  const canvas = drawGridToCanvas(grid, side)
  const blob = await new Promise<Blob | null>((done) => canvas.toBlob(done, 'image/png'))
  if (!blob?.size) throw new Error(blob ? 'QR image came back empty' : 'QR image could not be written')
  return { ...about, blob, filename: 'qr-code.png' }
}
