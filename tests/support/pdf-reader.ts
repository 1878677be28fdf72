import { readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
// @ts-expect-error it has no types
import * as reader from 'pdfjs-dist/legacy/build/pdf.worker.mjs'
import './newer-node'

const { Canvas, DOMMatrix, ImageData, Path2D } = createRequire(import.meta.url)('@napi-rs/canvas')

/** For tests that open PDFs as the app does: there are no workers here, so the reader does its work on the page. */
Object.assign(globalThis, { pdfjsWorker: reader, OffscreenCanvas: Canvas, DOMMatrix, ImageData, Path2D })

/** Fonts that no file brings along lie on the site. */
const { fetch } = globalThis
globalThis.fetch = async (address, ...rest) =>
  String(address).startsWith('/node_modules/pdfjs-dist/')
    ? new Response(new Uint8Array(await readFile(`.${address}`)))
    : fetch(address, ...rest)
