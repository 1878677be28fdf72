import { bytesOfLetters } from '#rules/media/base64'

/** The shortest there is: one channel, 16 bits a sample. */
const header = bytesOfLetters('RIFF\0\0\0\0WAVEfmt \x10\0\0\0\x01\0\x01\0\0\0\0\0\0\0\0\0\x02\0\x10\0data\0\0\0\0')

/** A whole WAV file. `rate`: samples a second. */
export function wavFile(samples: Int16Array, rate: number): Uint8Array<ArrayBuffer> {
  const file = new Uint8Array(header.length + samples.byteLength)
  file.set(header)
  file.set(new Uint8Array(samples.buffer, samples.byteOffset, samples.byteLength), header.length)
  const view = new DataView(file.buffer)
  view.setUint32(4, file.length - 8, true)
  view.setUint32(24, rate, true)
  view.setUint32(28, rate * 2, true)
  view.setUint32(40, samples.byteLength, true)
  return file
}
