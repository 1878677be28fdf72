/** The parts of the library that are used. It isn't among our packages: see `scripts/add-vision.mjs`. */
interface Library {
  env: { remoteHost: string; remotePathTemplate: string; backends: { onnx: { wasm: { wasmPaths: object } } } }
  pipeline(task: 'automatic-speech-recognition', model: string, options: object): Promise<Pipe>
}
type Pipe = (samples: Float32Array, options: object) => Promise<{ text?: string }>

export interface Order {
  number: number
  /** Where our own site has the library and the model. */
  base: string
  samples: Float32Array
  chunkSeconds: number
}

export interface Answer {
  number: number
  text?: string
  error?: string
}

const strideSeconds = 5
/** Only a name: the files come from the folder that was set. */
const model = 'whisper'

let pipe: Promise<Pipe> | undefined

async function load(base: string): Promise<Pipe> {
  const { env, pipeline }: Library = await import(/* @vite-ignore */ `${base}/transformers.js`)
  // Else it would ask servers of others for them.
  env.backends.onnx.wasm.wasmPaths = { mjs: `${base}/runtime.mjs`, wasm: `${base}/runtime.wasm` }
  env.remoteHost = `${base}/`
  env.remotePathTemplate = 'hearing/'
  return pipeline('automatic-speech-recognition', model, { dtype: 'q8', device: 'wasm' })
}

self.onmessage = async ({ data }: MessageEvent<Order>) => {
  const { number, base, samples, chunkSeconds } = data
  const answer = (said: Omit<Answer, 'number'>) => self.postMessage({ number, ...said } satisfies Answer)
  try {
    pipe ??= load(base)
    const { text = '' } = await (await pipe)(samples, { chunk_length_s: chunkSeconds, stride_length_s: strideSeconds })
    answer({ text: text.trim() })
  } catch (error) {
    answer({ error: error instanceof Error ? error.message : String(error) })
  }
}
