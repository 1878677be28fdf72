// SPDX-License-Identifier: GPL-3.0-or-later
// Speaks beside the server: text comes in, samples go out. A program of its own, since speaking keeps it busy for
// seconds, and since neither voice is to share the server's memory. One of them stands under the GPL, so this file does
// too. The build hands it on as it is, and the server only starts it.
import { readFileSync } from 'node:fs'

const [flite, espeak] = process.argv.slice(-2)
const voices = { flite: withFlite, espeak: withEspeak }
let program
let worker

process.on('disconnect', () => process.exit())
process.on('message', async ({ number, engine, ...order }) => {
  try {
    process.send({ number, ...(await voices[engine](order)) })
  } catch (error) {
    process.send({ number, error: String(error?.message ?? error) })
  }
})

/** Gives it just enough of a system: its words, and one file to write. */
async function withFlite({ text, voice, stretch }) {
  program ??= WebAssembly.compile(readFileSync(flite))
  const words = ['flite', '-voice', voice, '--setf', `duration_stretch=${stretch}`, '-t', text, '-o', '/o/a']
  const args = words.map((word) => Buffer.from(`${word}\0`))
  const written = []
  const memory = () => Buffer.from(exports.memory.buffer)
  const set = (at, number) => {
    memory().writeUInt32LE(number, at)
  }
  const system = {
    args_sizes_get(count, size) {
      set(count, args.length)
      set(size, Buffer.concat(args).length)
    },
    args_get(list, at) {
      let place = at
      for (const [index, word] of args.entries()) {
        set(list + index * 4, place)
        word.copy(memory(), place)
        place += word.length
      }
    },
    fd_prestat_get(file, at) {
      if (file > 3) return 8
      set(at, 0)
      set(at + 4, 2)
    },
    fd_prestat_dir_name(_file, at) {
      memory().write('/o', at)
    },
    path_open(...given) {
      set(given[8], 4)
    },
    fd_write(file, list, count, done) {
      let sum = 0
      for (let at = list; at < list + count * 8; at += 8) {
        const start = memory().readUInt32LE(at)
        const size = memory().readUInt32LE(at + 4)
        if (file === 4) written.push(Buffer.from(memory().subarray(start, start + size)))
        sum += size
      }
      set(done, sum)
    },
    proc_exit(code) {
      throw code
    },
  }
  const rest = new Proxy(system, { get: (known, name) => known[name] ?? (() => 0) })
  const { exports } = await WebAssembly.instantiate(await program, { wasi_snapshot_preview1: rest })
  try {
    exports._start()
  } catch (code) {
    if (code !== 0) throw code
  }
  const file = Buffer.concat(written)
  return { samples: file.subarray(44), rate: file.readUInt32LE(24) }
}

async function withEspeak({ text, voice, speed, pitch }) {
  worker ??= import(espeak).then(async ({ default: load }) => {
    const loaded = await load()
    return new loaded.eSpeakNGWorker()
  })
  const speaker = await worker
  if (speaker.set_voice(voice) !== 0) throw new Error(`No voice ${voice}`)
  speaker.set_rate(speed)
  speaker.set_pitch(pitch)
  const pieces = []
  speaker.synthesize(text, (samples) => {
    if (samples) pieces.push(Buffer.from(samples.buffer, samples.byteOffset, samples.byteLength))
    return 0
  })
  return { samples: Buffer.concat(pieces), rate: speaker.get_samplerate() }
}
