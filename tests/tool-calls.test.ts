import { expect } from 'vitest'
import { testOutside } from './support/app-outside'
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
