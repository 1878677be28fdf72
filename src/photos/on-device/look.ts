/** The parts of the library that are used. It isn't among our packages: see `scripts/add-vision.mjs`. */
interface Library {
  env: {
    remoteHost: string
    remotePathTemplate: string
    backends: { onnx: { wasm: { wasmPaths: object } } }
  }
  RawImage: { read(picture: Blob): Promise<unknown> }
  AutoProcessor: { from_pretrained(model: string, options: object): Promise<Processor> }
  AutoModelForImageTextToText: { from_pretrained(model: string, options: object): Promise<Model> }
}

interface Processor {
  (text: string, pictures: unknown[], options: object): Promise<{ input_ids: { dims: number[] } }>
  apply_chat_template(messages: object[], options: object): string
  batch_decode(words: unknown, options: object): string[]
}

interface Model {
  generate(given: object): Promise<{ slice(...parts: unknown[]): unknown }>
}

/** What is being done. Each may take a while of its own. */
export type Stage = 'loading' | 'answering'

const model = 'HuggingFaceTB/SmolVLM-256M-Instruct'
const longestAnswer = 256

/** Done beside the page, which would stand still for a minute. `base` is where our own site has the library. */
export async function lookAtPicture(
  tell: (stage: Stage) => void,
  base: string,
  picture: string,
  question: string,
): Promise<string> {
  const library: Library = await import(/* @vite-ignore */ `${base}/transformers.js`)
  const { env, AutoProcessor, AutoModelForImageTextToText, RawImage } = library
  // Else it would ask servers of others for them.
  env.backends.onnx.wasm.wasmPaths = { mjs: `${base}/runtime.mjs`, wasm: `${base}/runtime.wasm` }
  env.remoteHost = `${base}/`
  env.remotePathTemplate = 'model/'
  const progress_callback = () => tell('loading')
  const processor = await AutoProcessor.from_pretrained(model, { progress_callback })
  const looker = await AutoModelForImageTextToText.from_pretrained(model, {
    dtype: 'q8',
    device: 'wasm',
    progress_callback,
  })
  tell('answering')
  const image = await RawImage.read(await (await fetch(picture)).blob())
  const asked = [{ role: 'user', content: [{ type: 'image' }, { type: 'text', text: question }] }]
  const prompt = processor.apply_chat_template(asked, { add_generation_prompt: true })
  const given = await processor(prompt, [image], { do_image_splitting: false })
  const words = await looker.generate({ ...given, max_new_tokens: longestAnswer })
  // What it was given stands before what it says.
  const said = words.slice(null, [given.input_ids.dims.at(-1), null])
  return processor.batch_decode(said, { skip_special_tokens: true })[0] ?? ''
}
