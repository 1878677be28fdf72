// Each service has a sign of our own: what it is for, on its colour. No maker's logo is copied.
import { readFileSync } from 'node:fs'
import { resolve } from 'node:path'
import { shapesOf } from './page-fragments.mjs'

/**
 * One table of colours and drawings gives the signs in two ways: drawn at each request by the
 * development server, and written out as files by a build. The table is read anew each time, so a
 * change to it shows without a restart.
 */
const folder = 'assets/connectors'
const table = resolve(import.meta.dirname, '../src/connectors/logos.json')
const signs = () => Object.entries(JSON.parse(readFileSync(table, 'utf8')))

export function connectorLogos() {
  return {
    name: 'connector-logos',
    configureServer(server) {
      server.middlewares.use(`/${folder}`, (request, response, next) => {
        // The server has already taken the folder off the address, so `/name.svg` is left.
        const sign = signs().find(([name]) => request.url === `/${name}.svg`)
        if (!sign) return next()
        response.setHeader('Content-Type', 'image/svg+xml')
        response.end(draw(sign[1]))
      })
    },
    generateBundle() {
      for (const [name, sign] of signs())
        this.emitFile({ type: 'asset', fileName: `${folder}/${name}.svg`, source: draw(sign) })
    },
  }
}

function draw([colour, drawing]) {
  const ink = isBright(colour) ? '#1d1d1f' : '#fff'
  // A drawing 24 units wide shrinks to 22, which with 9 on either side fills the 40.
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 40 40"><rect x=".5" y=".5" width="39" height="39" rx="10" fill="${colour}" stroke="#fff" stroke-opacity=".14"/><g transform="translate(9 9) scale(.9167)" fill="none" stroke="${ink}" stroke-width="2" stroke-linecap="round" stroke-linejoin="round">${shapesOf(drawing)}</g></svg>`
}

/** White lines would be lost on it. */
function isBright(colour) {
  const [red, green, blue] = [1, 3, 5].map((at) => Number.parseInt(colour.slice(at, at + 2), 16))
  // For #ffcc00 this gives about 196, so its lines are dark.
  return 0.299 * red + 0.587 * green + 0.114 * blue > 175
}
