// What text recognition loads by name: its program and what it knows of each language.
import { createReadStream, readdirSync, readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { basename, join, resolve } from 'node:path'
import { gunzipSync } from 'node:zlib'

const { resolve: find } = createRequire(import.meta.url)
const library = resolve(find('tesseract.js/package.json'), '..')
const { version } = JSON.parse(readFileSync(join(library, 'package.json'), 'utf8'))
// What lies under a built name never changes, so the names hold the version.
const folder = `built/recognition-${version}`

const programs = [
  join(library, 'dist/worker.min.js'),
  resolve(find('tesseract.js-core/package.json'), '../tesseract-core-simd-lstm.wasm.js'),
]
const data = resolve(library, '../@tesseract.js-data')
const languages = readdirSync(data).map((name) => join(data, name, `4.0.0_best_int/${name}.traineddata.gz`))

export function recognitionParts() {
  return {
    name: 'recognition-parts',
    config: () => ({ define: { __RECOGNITION__: JSON.stringify(`/${folder}`) } }),
    configureServer(server) {
      server.middlewares.use(`/${folder}`, (request, response, next) => {
        const name = request.url.slice(1)
        const program = programs.find((file) => basename(file) === name)
        const language = languages.find((file) => basename(file) === `${name}.gz`)
        if (!program && !language) return next()
        response.setHeader('Content-Type', program ? 'text/javascript' : 'application/octet-stream')
        if (language) response.setHeader('Content-Encoding', 'gzip')
        createReadStream(program ?? language).pipe(response)
      })
    },
    generateBundle() {
      const emit = (name, source) => this.emitFile({ type: 'asset', fileName: `${folder}/${name}`, source })
      for (const file of programs) emit(basename(file), readFileSync(file))
      for (const file of languages) {
        // The server sends the packed one to whoever can unpack it, which is every browser.
        emit(basename(file), readFileSync(file))
        emit(basename(file, '.gz'), gunzipSync(readFileSync(file)))
      }
    },
  }
}
