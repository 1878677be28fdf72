import { expect } from 'vitest'
import { test } from './support/app'
import { testOutside } from './support/app-outside'
import { savedState } from './support/saved-state'
import { answer, ask, isConnected } from './support/talk'

testOutside('the model looks something up by itself, and says where it is from', async ({ page, models }) => {
  const found = /TOOL OUTPUT — search "frozen lakes"[\s\S]*The lakes are frozen/
  await page.goto('/')
  await isConnected(page)
  const forms = [
    { calls: [{ name: 'search_web', arguments: { query: 'frozen lakes' } }] },
    '```search\nfrozen lakes\n```',
  ]
  for (const [at, form] of forms.entries()) {
    models.reply(form, `On all twelve lakes, answer ${at} [1].`)
    await ask(page, 'Where can I skate near Bergen?')
    await answer(page, `answer ${at}`)
    expect(models.asked.filter(({ question }) => found.test(question))).toHaveLength(at + 1)
  }
  await page.locator('.citation', { hasText: '[1]' }).last().click()
  await page.locator('#sourcesSheet [aria-current]', { hasText: 'The lakes are frozen' }).waitFor()
  expect(await page.locator('.message.assistant', { hasText: '```' }).count()).toBe(0)
})

test('a QR code, a picture of code and a password are made on the device, and no model hears of them', async ({
  page,
  models,
}) => {
  await page.goto('/')
  await isConnected(page)
  await ask(page, 'Make me a QR code for https://lakes.example/ice')
  await answer(page, 'QR code for: https://lakes.example/ice')
  const picture = page.locator('.img-card img')
  await expect.poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(400)
  await ask(page, 'Draw this code as an image:\n\n```js\n// Ice\nconst thick = [15, "cm"]\n```')
  await answer(page, 'Here is your code as an image.')
  await expect
    .poll(() => picture.last().evaluate((image: HTMLImageElement) => image.naturalHeight))
    .toBeGreaterThan(200)
  if (process.env.PICTURE) await page.screenshot({ path: `${process.env.PICTURE}-code.png` })
  await ask(page, 'Erstelle ein sicheres Passwort mit 20 Zeichen')
  await page.getByRole('button', { name: 'Anzeigen' }).click()
  const password = await page.locator('[data-pw40-value]').textContent()
  expect(password).toHaveLength(20)
  if (process.env.PICTURE) await page.screenshot({ path: `${process.env.PICTURE}-password.png` })
  expect(models.asked).toEqual([])
  expect(JSON.stringify(await savedState(page))).not.toContain(JSON.stringify(password).slice(1, -1))
  await page.reload()
  await page.locator('.message.assistant', { hasText: 'Dieses Passwort ist hier nicht mehr da' }).waitFor()
})
