import { readFileSync } from 'node:fs'
import { resolve } from 'node:path'
// @ts-expect-error a plain script without types
import { assemble } from '../../scripts/page-fragments.mjs'

let page: DocumentFragment | undefined

/** Puts the app's own page into the document, as the build assembles it. For `beforeEach`. */
export function openPage(): void {
  page ??= read()
  document.body.replaceChildren(document.importNode(page, true))
}

/** Once for all tests of a file: to copy it takes two thirds of the time. */
function read(): DocumentFragment {
  const [, body] = /<body[^>]*>([\s\S]*)<\/body>/.exec(assemble(readFileSync(resolve('web/index.html'), 'utf8')))!
  const template = document.createElement('template')
  template.innerHTML = body!
  return template.content
}
