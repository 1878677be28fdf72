/** What browsers record in, the smallest first. */
const types = ['audio/webm;codecs=opus', 'audio/webm', 'audio/mp4', 'audio/ogg;codecs=opus']

export interface Recording {
  /** The whole recording as one file that can be played, with its real type. Empty where nothing came. */
  stop(): Promise<Blob>
}

/**
 * Records a stream, which stays open. A second recording may begin before the first has ended. `grows` is given all that
 * there is so far, for whoever keeps it in case the page ends.
 */
export function record(
  stream: MediaStream,
  { bitsPerSecond = 16_000, grows }: { bitsPerSecond?: number; grows?(soFar: Blob): void } = {},
): Recording {
  const mimeType = types.find((type) => MediaRecorder.isTypeSupported(type))
  const recorder = new MediaRecorder(stream, { audioBitsPerSecond: bitsPerSecond, ...(mimeType && { mimeType }) })
  const pieces: Blob[] = []
  const type = () => (recorder.mimeType || mimeType || 'audio/webm').split(';')[0]!
  const soFar = () => new Blob(pieces, { type: type() })
  const whole = new Promise<Blob>((resolve) => {
    recorder.ondataavailable = ({ data }) => {
      if (data.size === 0) return
      pieces.push(data)
      if (recorder.state !== 'inactive') grows?.(soFar())
    }
    recorder.onstop = () => resolve(soFar())
  })
  // So that little is lost should the browser end it.
  recorder.start(500)
  return {
    stop() {
      if (recorder.state !== 'inactive') recorder.stop()
      return whole
    },
  }
}

const tickMs = 100

/**
 * Tells ten times a second how loud a stream is, from 0 to 1, until the answer is called. 0 tells nothing: some browsers
 * measure only once the page was touched.
 */
export function watchLevel(stream: MediaStream, tell: (level: number, ms: number) => void): () => void {
  const context = new AudioContext()
  const meter = new AnalyserNode(context, { fftSize: 2048 })
  new MediaStreamAudioSourceNode(context, { mediaStream: stream }).connect(meter)
  const samples = new Float32Array(meter.fftSize)
  let before = performance.now()
  const ticks = setInterval(() => {
    const now = performance.now()
    meter.getFloatTimeDomainData(samples)
    tell(Math.sqrt(samples.reduce((sum, sample) => sum + sample * sample, 0) / samples.length), now - before)
    before = now
  }, tickMs)
  return () => {
    clearInterval(ticks)
    void context.close()
  }
}
