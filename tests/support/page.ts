import { readFileSync } from 'node:fs'
import { resolve } from 'node:path'

interface Page {
  /** The drawings of all icons, which are nearly half of the page. Nothing ever changes them, so they stay where they are. */
  icons: Node
  others: readonly Node[]
}

/** Files that share a process share its text, since the drawings come out of a library that takes long to load. */
const shared = process as { textOfPage?: string }
shared.textOfPage ??= await assembled()

let page: Page | undefined

/** Puts the app's own page into the document, as the build assembles it. For `beforeEach`. */
export function openPage(): void {
  page ??= read()
  const { body } = document
  if (body.firstChild !== page.icons) body.replaceChildren(page.icons)
  while (body.lastChild !== page.icons) body.lastChild!.remove()
  // One after another: on the way through a fragment, each element would be put in, taken out and put in once more.
  for (const node of page.others) body.appendChild(document.importNode(node, true))
}

/** Once for all tests of a file: to copy it takes two thirds of the time. */
function read(): Page {
  const template = document.createElement('template')
  template.innerHTML = shared.textOfPage!
  const icons = template.content.firstElementChild!
  icons.remove()
  return { icons: document.importNode(icons, true), others: Array.from(template.content.childNodes) }
}

async function assembled(): Promise<string> {
  // @ts-expect-error a plain script without types
  const { assemble } = await import('../../scripts/page-fragments.mjs')
  return /<body[^>]*>([\s\S]*)<\/body>/.exec(assemble(readFileSync(resolve('web/index.html'), 'utf8')))![1]!
}
