import { readFileSync } from 'node:fs'
import { resolve } from 'node:path'
// @ts-expect-error a plain script without types
import { assemble } from '../../scripts/page-fragments.mjs'

let body = ''

/** Puts the app's own page into the document, as the build assembles it. For `beforeEach`. */
export function openPage(): void {
  body ||= /<body[^>]*>([\s\S]*)<\/body>/.exec(assemble(readFileSync(resolve('web/index.html'), 'utf8')))![1]!
  document.body.innerHTML = body
}
