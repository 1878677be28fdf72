import type { BrowserContext } from 'playwright-core'
import { textOf } from '#rules/text'
import { keepDrawn } from './drawn-words'
import { socketName } from './hold-sockets'
import { holdWindows, opensWindow } from './hold-windows'
import { keepRoots } from './read-page'
import { keptName, tellKept, tellWords, wordsName } from './tell-kept'
import type { Traffic } from './traffic'
import { mayBeSaid } from './weigh-message'
import { deskFor } from './whose-request'
import { socketScript } from './worker-sockets'

/** In letters. */
const mostWords = 20_000

/** A page that has just come asks, until it is told that it needn't. */
const scripts = [
  `(${keepRoots})()`,
  `(${keepDrawn})()`,
  socketScript,
  `(${holdWindows})(${opensWindow})`,
  `(${tellKept})('${keptName}')`,
  `(${tellWords})('${wordsName}')`,
]

/** What can't be seen from outside is told from within each page: what it says over sockets, what it keeps, and what stands there when it leads on. */
export async function coverPages(traffic: Traffic, part: BrowserContext): Promise<void> {
  const { heard, lastWords, nobody } = traffic
  await part.exposeBinding(socketName, async ({ page }, url, message, protocols) =>
    mayBeSaid(traffic, await deskFor(traffic, page), { url, message, protocols }),
  )
  await part.exposeBinding(wordsName, ({ page }, text) => void lastWords.set(page, textOf(text).slice(0, mostWords)))
  await part.exposeBinding(keptName, async ({ page }, text, isCookie) => {
    const desk = await deskFor(traffic, page)
    if (isCookie === true) heard.set(page.url(), textOf(text), Boolean(desk?.pressedAt))
    ;(desk?.gate ?? nobody).keep(textOf(text), isCookie === true)
  })
  await part.addInitScript(`globalThis.vexoraIsShut = true; ${scripts.join('; ')}`)
}
