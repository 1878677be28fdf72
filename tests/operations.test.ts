/*
 * Runs the example of the docs in a real page and then asks that page for its libraries by name.
 * Calls go in as strings, so they meet what the page itself offers and not the test's imports.
 */
import { readFile } from 'node:fs/promises'
import { expect } from 'vitest'
import { libraries } from '#operations/libraries'
import { test } from './support/app'

test('a program that has only the page calls an operation as the docs show it', async ({ page }) => {
  const docs = await readFile('docs/operations.md', 'utf8')
  // Takes the first `js` block of the docs; without one the destructuring throws here.
  const [, example] = /```js\n([\s\S]*?)```/.exec(docs)!
  // They come piece by piece, while the user does nothing with the page.
  await page.clock.install()
  await page.goto('/')
  const comes = async () => {
    // The page's clock was installed before it opened, so each look moves it on by one minute.
    await page.clock.fastForward('01:00')
    return page.evaluate('typeof globalThis.Vexora?.Dispatch168')
  }
  await expect.poll(comes, { interval: 200 }).toBe('object')
  const said = (colour: string) => page.evaluate(`(async () => { ${example}; return rememberColour('${colour}') })()`)
  expect(await said('green')).toBe('The garden is green.')
  expect(await said('Bearer abcd1234efgh5678')).toBe('I can’t help with that request.')
  expect(await page.evaluate(`Vexora.Services.R2.validateZone('Europe/Berlin')`)).toBeTruthy()
  expect(await page.evaluate('typeof Vexora.Services.R3')).toBe('object')

  for (const key of Object.keys(libraries)) {
    expect(docs).toContain(`\`${key}\``)
    expect(await page.evaluate(`Vexora.Dispatch168.resolve('${key}').then((library) => typeof library)`)).toBe('object')
  }

  // Whoever can't wait for one finds each by its name too, as the writers of documents.
  const areThere = `Promise.all(${JSON.stringify(Object.keys(libraries))}.map((key) => Vexora.Dispatch168.resolve(key)))
    .then((all) => all.every((one) => [Vexora, Vexora.Modules].every((place) => Object.values(place).includes(one))))`
  // Compares by identity: the object that `resolve` gives must itself stand on `Vexora` or
  // `Vexora.Modules`, and a copy would not do.
  const come = async () => {
    await page.clock.fastForward('01:00')
    return page.evaluate(areThere)
  }
  await expect.poll(come, { interval: 200 }).toBe(true)
  expect(await page.evaluate('Vexora.Modules.Word116.xmlEscape116("<a>")')).toBe('&lt;a&gt;')
  // The number 9 and the state `idle`, joined by `+`.
  expect(await page.evaluate('Vexora.Modules.Voice.voices().length + Vexora.Modules.Voice.state()')).toBe('9idle')
  expect(await page.evaluate('Vexora.Modules.ChatCoreR9.formatPerTurnGenerationSpeedR9({}).ok')).toBe(false)
})
