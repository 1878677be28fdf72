// The page is written in pieces, each beside the code that uses it.
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { icons as drawings } from 'lucide'

const source = resolve(import.meta.dirname, '../src')

/**
 * A fragment may hold these comments. No other comment reaches the page.
 *
 * `<!-- include chats/messages.html -->` stands for that file in src/.
 *
 * `<!-- every room's page.html -->` stands for the files of that name in all rooms, in the order of the rooms' names,
 * unless one is included by name. So a room's dialogs, sheets and screens join the page by being in its `page.html`,
 * and a pane beside the conversation by being in its `pane.html`.
 *
 * `<!-- icon search -->` is the icon of that name in src/kit/icons.json.
 *
 * `<!-- feature goals -->` says that goals are built. Until some fragment says so, every element that is marked
 * `hidden data-feature="goals"` stays hidden: a control never shows before it does something.
 */
export function pageFragments() {
  return {
    name: 'page-fragments',
    transformIndexHtml: { order: 'pre', handler: (page) => assemble(page) },
    configureServer(server) {
      server.watcher.add(source)
      server.watcher.on('change', (file) => {
        if (file.startsWith(source) && /\.(html|json)$/.test(file)) server.ws.send({ type: 'full-reload' })
      })
    },
  }
}

export function assemble(page, folder = source) {
  return withoutComments(withIcons(withFeatures(withRooms(page, folder))))
}

function withRooms(page, folder) {
  const used = new Set()
  const read = (name) => {
    const file = join(folder, name)
    if (!existsSync(file)) throw new Error(`The page includes src/${name}, which does not exist`)
    used.add(name)
    return fill(readFileSync(file, 'utf8').trim())
  }
  const fill = (text) => text.replace(/<!-- include ([\w./-]+) -->/g, (_, name) => read(name))
  const rooms = readdirSync(folder, { withFileTypes: true })
    .filter((entry) => entry.isDirectory())
    .map((room) => room.name)
    .sort()
  return fill(page).replace(/<!-- every room's ([\w-]+\.html) -->/g, (_, name) =>
    rooms
      .map((room) => `${room}/${name}`)
      .filter((file) => !used.has(file) && existsSync(join(folder, file)))
      .map(read)
      .join('\n\n'),
  )
}

function withFeatures(page) {
  const built = new Set(Array.from(page.matchAll(/<!-- feature ([\w-]+) -->/g), ([, name]) => name))
  return page.replace(/ hidden data-feature="([\w-]+)"/g, (mark, name) => (built.has(name) ? '' : mark))
}

function withIcons(page) {
  const names = JSON.parse(readFileSync(join(source, 'kit/icons.json'), 'utf8'))
  return page
    .replace(/<!-- icon ([\w-]+) -->/g, (_, name) => {
      if (!Object.hasOwn(names, name)) throw new Error(`src/kit/icons.json has no icon "${name}"`)
      return `<svg class="icon" aria-hidden="true"><use href="#icon-${name}"></use></svg>`
    })
    .replace('<!-- icons -->', () => {
      const symbols = Object.entries(names).map(([name, drawing]) => symbol(name, drawing))
      return `<svg hidden>${symbols.join('')}</svg>`
    })
}

function symbol(name, drawing) {
  return `<symbol id="icon-${name}" viewBox="0 0 24 24">${shapesOf(drawing)}</symbol>`
}

/** What Lucide draws under a name, as SVG. */
export function shapesOf(drawing) {
  const shapes = drawings[drawing.replace(/(^|-)(\w)/g, (_, __, letter) => letter.toUpperCase())]
  if (!shapes) throw new Error(`Lucide has no icon "${drawing}"`)
  const inner = shapes.map(([tag, attributes]) => {
    const written = Object.entries(attributes).map(([key, value]) => ` ${key}="${value}"`)
    return `<${tag}${written.join('')}/>`
  })
  return inner.join('')
}

function withoutComments(page) {
  return page.replace(/^[ \t]*<!--[\s\S]*?-->[ \t]*\n|<!--[\s\S]*?-->/gm, '')
}
