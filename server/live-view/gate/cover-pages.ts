import type { BrowserContext } from 'playwright-core'
import { textOf } from '#rules/text'
import { socketName } from '../hold/hold-sockets'
import { holdWindows, opensWindow } from '../hold/hold-windows'
import { keptName, tellKept, tellWords, wordsName } from '../hold/tell-kept'
import type { Traffic } from '../hold/traffic'
import { mayBeSaid } from '../hold/weigh-message'
import { deskFor } from '../hold/whose-request'
import { socketScript } from '../hold/worker-sockets'
import { keepDrawn } from '../seen/drawn-words'
import { noteClocks } from '../seen/late-hints'
import { tellPassing } from '../seen/passing-words'
import { keepRoots } from '../seen/read-page'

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
  `(${tellPassing})('${wordsName}')`,
  // Behind those that set clocks of our own.
  `(${noteClocks})()`,
]

/** What can't be seen from outside is told from within each page: what it says over sockets, what it keeps, and what stands there when it leads on. */
export async function coverPages(traffic: Traffic, part: BrowserContext): Promise<void> {
  const { heard, lastWords, nobody } = traffic
  await part.exposeBinding(socketName, async ({ page }, url, message, protocols, mark) =>
    mayBeSaid(traffic, await deskFor(traffic, page), { url, message, protocols, mark }),
  )
  await part.exposeBinding(wordsName, async ({ page, frame }, text, url, isPassing) => {
    const words = textOf(text).slice(0, mostWords)
    if (isPassing !== true) lastWords.set(page, words)
    const desk = await deskFor(traffic, page)
    if (isPassing === true) desk?.gate.pass(words)
    desk?.hearWords(frame === page.mainFrame() ? textOf(url) : page.url(), words)
  })
  await part.exposeBinding(keptName, async ({ page }, text, isCookie) => {
    const desk = await deskFor(traffic, page)
    if (isCookie === true) heard.set(page.url(), textOf(text), Boolean(desk?.pressedAt))
    ;(desk?.gate ?? nobody).keep(textOf(text), isCookie === true)
  })
  await part.addInitScript(`globalThis.vexoraIsShut = true; ${scripts.join('; ')}`)
}
