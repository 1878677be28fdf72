// The page is written in pieces, each beside the code that uses it.
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'

const source = resolve(import.meta.dirname, '../src')
const include = /<!-- include ([\w./-]+) -->/g
const others = "<!-- every other room's page.html -->"

/**
 * `<!-- include chats/messages.html -->` stands for that file in src/. What a room keeps in its `page.html`
 * (dialogs, sheets, screens) joins the body by itself, in the order of the rooms' names.
 */
export function pageFragments() {
  return {
    name: 'page-fragments',
    transformIndexHtml: { order: 'pre', handler: assemble },
    configureServer(server) {
      server.watcher.add(source)
      server.watcher.on('change', (file) => {
        if (file.startsWith(source) && file.endsWith('.html')) server.ws.send({ type: 'full-reload' })
      })
    },
  }
}

export function assemble(page) {
  const used = new Set()
  const read = (name) => {
    const file = join(source, name)
    if (!existsSync(file)) throw new Error(`The page includes src/${name}, which does not exist`)
    used.add(name)
    return fill(readFileSync(file, 'utf8').trim())
  }
  const fill = (text) => text.replace(include, (_, name) => read(name))

  const filled = fill(page)
  const rest = readdirSync(source, { withFileTypes: true })
    .filter((entry) => entry.isDirectory())
    .map((room) => `${room.name}/page.html`)
    .filter((name) => !used.has(name) && existsSync(join(source, name)))
    .sort()
  return filled.replace(others, () => rest.map(read).join('\n\n'))
}
