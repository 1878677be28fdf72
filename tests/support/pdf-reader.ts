// @ts-expect-error it has no types
import * as reader from 'pdfjs-dist/legacy/build/pdf.worker.mjs'
import './newer-node'

/** For tests that open PDFs as the app does: there are no workers here, so the reader does its work on the page. */
Object.assign(globalThis, { pdfjsWorker: reader })
