/** In percent, as photo programs count them: 100 leaves brightness and contrast as they are, 0 the others. */
export interface Colors {
  brightness: number
  contrast: number
  sepia: number
  grayscale: number
  invert: number
}

type Row = readonly [red: number, green: number, blue: number]
type Mix = readonly [Row, Row, Row]

const unchanged: Mix = [
  [1, 0, 0],
  [0, 1, 0],
  [0, 0, 1],
]
const brown: Mix = [
  [0.393, 0.769, 0.189],
  [0.349, 0.686, 0.168],
  [0.272, 0.534, 0.131],
]
/** An eye sees green as brighter than blue. */
const light: Row = [0.2126, 0.7152, 0.0722]
const gray: Mix = [light, light, light]

const between = (mix: Mix, percent: number): Mix =>
  ofEach(mix, (row, at) =>
    ofEach(row, (part, of) => unchanged[at]![of]! + (part - unchanged[at]![of]!) * (percent / 100)),
  )

const ofEach = <Part, To>([red, green, blue]: readonly [Part, Part, Part], change: (part: Part, at: number) => To) =>
  [change(red, 0), change(green, 1), change(blue, 2)] as const

/** Changes pixels in their place, for where a browser draws without filters. How much shows through stays as it is. */
export function recolor(pixels: Uint8ClampedArray, { brightness, contrast, sepia, grayscale, invert }: Colors): void {
  const tones = new Uint8ClampedArray(256)
  for (let tone = 0; tone < 256; tone += 1) {
    const bright = Math.min(255, (tone * brightness) / 100)
    tones[tone] = (bright - 127.5) * (contrast / 100) + 127.5
  }
  const mixes = [sepia && between(brown, sepia), grayscale && between(gray, grayscale)].filter((mix) => mix !== 0)
  const inverted = invert / 100
  const last = new Uint8ClampedArray(256)
  for (let tone = 0; tone < 256; tone += 1) last[tone] = tone + (255 - 2 * tone) * inverted
  for (let at = 0; at < pixels.length; at += 4) {
    let red = tones[pixels[at]!]!
    let green = tones[pixels[at + 1]!]!
    let blue = tones[pixels[at + 2]!]!
    for (const [forRed, forGreen, forBlue] of mixes) {
      const [r, g, b] = [red, green, blue]
      red = Math.min(255, forRed[0] * r + forRed[1] * g + forRed[2] * b)
      green = Math.min(255, forGreen[0] * r + forGreen[1] * g + forGreen[2] * b)
      blue = Math.min(255, forBlue[0] * r + forBlue[1] * g + forBlue[2] * b)
    }
    pixels[at] = last[Math.round(red)]!
    pixels[at + 1] = last[Math.round(green)]!
    pixels[at + 2] = last[Math.round(blue)]!
  }
}

/** Three even blurs come close to a soft one. At the edges the last pixel goes on, so that nothing fades. */
export function blurPixels(
  pixels: Uint8ClampedArray,
  { width, height }: { width: number; height: number },
  radius: number,
): void {
  const reach = Math.max(1, Math.round(radius))
  for (let time = 0; time < 3; time += 1) {
    for (let row = 0; row < height; row += 1) blurLine(pixels, row * width * 4, 4, width, reach)
    for (let column = 0; column < width; column += 1) blurLine(pixels, column * 4, width * 4, height, reach)
  }
}

function blurLine(pixels: Uint8ClampedArray, start: number, step: number, length: number, reach: number): void {
  const line = new Uint8ClampedArray(length)
  const end = length - 1
  for (let channel = 0; channel < 4; channel += 1) {
    const first = start + channel
    for (let at = 0; at < length; at += 1) line[at] = pixels[first + at * step]!
    let sum = 0
    for (let at = -reach; at <= reach; at += 1) sum += line[Math.min(end, Math.max(0, at))]!
    for (let at = 0; at < length; at += 1) {
      pixels[first + at * step] = sum / (2 * reach + 1)
      sum += line[Math.min(end, at + reach + 1)]! - line[Math.max(0, at - reach)]!
    }
  }
}
