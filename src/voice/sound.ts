import { withTimeout } from '#relay/deadline'
import { base64Of } from '#rules/media/base64'

/** What browsers record in, the smallest first. */
const types = ['audio/webm;codecs=opus', 'audio/webm', 'audio/mp4', 'audio/ogg;codecs=opus']

export interface Recording {
  /** The whole recording as one file that can be played, with its real type. Empty where nothing came. */
  stop(): Promise<Blob>
}

/** Records a stream, which stays open. A second recording may begin before the first has ended. */
export function record(stream: MediaStream, bitsPerSecond: number = 16_000): Recording {
  const mimeType = types.find((type) => MediaRecorder.isTypeSupported(type))
  const recorder = new MediaRecorder(stream, { audioBitsPerSecond: bitsPerSecond, ...(mimeType && { mimeType }) })
  const pieces: Blob[] = []
  const type = () => (recorder.mimeType || mimeType || 'audio/webm').split(';')[0]!
  const whole = new Promise<Blob>((resolve) => {
    recorder.ondataavailable = ({ data }) => void (data.size > 0 && pieces.push(data))
    recorder.onstop = () => resolve(new Blob(pieces, { type: type() }))
  })
  // So that little is lost should the browser end it.
  recorder.start(1000)
  return {
    stop() {
      if (recorder.state !== 'inactive') recorder.stop()
      return whole
    },
  }
}

/** As transcription takes it. Null when the browser can't read it in time. */
export async function toBase64(sound: Blob, ms: number = 10_000): Promise<string | null> {
  const bytes = await withTimeout(sound.arrayBuffer(), ms).catch(() => null)
  return bytes && base64Of(new Uint8Array(bytes))
}
