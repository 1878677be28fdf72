import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import type { Message } from '#core/records'
import { test } from './support/app'
import { attacks } from './support/attacks'
import { savedChat, startWith } from './support/saved-state'

const script = 'javascript:alert(1)'
const markup = '"><img src=x onerror=alert(1)><script>alert(1)</script>'
const strange = 'https://evil.example/?words=secret'

/** What a shared or imported chat can hold beside its texts, each field as bad as it can be. */
const fields: Partial<Message>[] = [
  { preview159: { url: script, title: markup, description: markup } },
  { preview159: { url: strange, title: markup, image: strange } },
  {
    sources: [
      { url: script, title: markup, date: markup },
      { url: strange, title: markup },
    ],
    pagesRead: 2,
  },
  { pdfBlobUrl: script, pdfName: markup, zipBlobUrl: script, zipName: markup, fileBlobUrl: script, fileName: markup },
  { details: { title: markup, text: markup }, detailsOpen: true },
  { chart68: { title: markup, labels: [markup], datasets: [{ label: markup, data: [1] }], source: markup } },
  {
    steps: [markup],
    stepsSummary: markup,
    stepsOpen: true,
    thinking129: markup,
    terminal: [{ cmd: markup, out: markup }],
  },
  { translation20: { text: markup, lang: markup }, suggestions: [markup], letter104: { title: markup, body: markup } },
  { videoUrl: script, imageCaption: markup, options104: { options: [{ label: markup, text: markup }] } },
  {
    replyTo: 'a-0',
    reactions105: { counts: { '"é>': 1 }, mine: [] },
    widget104: {
      ...{ id: markup, kind: 'list', title: markup, fallback: markup, createdAt: 0 },
      items: [{ id: markup, text: markup, at: markup, done: false }],
    },
  },
  { widget104: { id: markup, kind: 'letter', title: markup, fallback: markup, createdAt: 0, body: markup } },
  { confirm74: { id: markup, text: markup, buttons: [{ id: markup, label: markup }] }, wantsZip: true },
]

/** Diagrams and code go through libraries of their own. */
const drawn = [
  `\`\`\`mermaid\nflowchart LR\n  A["<img src=x onerror=alert(1)>"] --> B\n  click A "${script}"\n  click B call alert()\n\`\`\``,
  `\`\`\`mermaid\n%%{init: {"securityLevel": "loose", "themeCSS": "* { background: url(${strange}) }"}}%%\nflowchart LR\n  A --> B\n  style A fill:url(${strange})\n\`\`\``,
  `\`\`\`mermaid\nflowchart LR\n  A@{ img: "${strange}", label: "x" }\n  B["![x](${strange})"]\n\`\`\``,
  '```json\n{"<img src=x onerror=alert(1)>": "<img src=x onerror=alert(1)>"}\n```',
  `## ../../x.sh\n\`\`\`"onclick="alert(1)\n${markup}\n\`\`\``,
]

/** What runs, and what leaves this site. */
function watch(page: Page, own: string): string[] {
  const found: string[] = []
  page.on('dialog', (dialog) => {
    found.push(`ran: ${dialog.message()}`)
    void dialog.dismiss()
  })
  page.context().on('request', (request) => {
    if (!/^(?:data|blob):/.test(request.url()) && !request.url().startsWith(own)) found.push(`left: ${request.url()}`)
  })
  return found
}

test('nothing that a text holds runs, loads or leaves, and a picture from a stranger comes when it is asked for', async ({
  page,
  app,
  expectError,
}) => {
  // Pictures on this site that aren't there.
  expectError(/404/)
  const texts = [...attacks, ...drawn, ...fields.map(() => 'See [1] and [2] [[ZIP]]')]
  const chat = savedChat(
    'a',
    texts.flatMap((text) => [text, text]),
  )
  for (const [place, more] of fields.entries()) {
    for (const message of chat.messages.slice((attacks.length + drawn.length + place) * 2).slice(0, 2)) {
      Object.assign(message, more)
    }
  }
  const found = watch(page, app.address)
  await startWith(page, [chat, savedChat('b', ['Hi', '![The bay](https://pictures.example/bay.svg)'])])
  await page.goto('/')
  await page.locator('.message').first().waitFor()
  const earlier = page.locator('[data-load-earlier]')
  while (await earlier.count()) await earlier.click()
  await expect.poll(() => page.locator('.message[data-msg-id74]').count()).toBe(texts.length * 2)
  await expect.poll(() => page.locator('.mermaid68 svg').count()).toBeGreaterThan(2)

  const odd = await page.evaluate(async () => {
    const odd: string[] = []
    for (const message of document.querySelectorAll('.message')) {
      message.scrollIntoView()
      await new Promise((next) => requestAnimationFrame(next))
      for (const element of message.querySelectorAll<HTMLElement>('*')) {
        for (const type of ['mouseover', 'focus', 'load', 'error', 'toggle']) element.dispatchEvent(new Event(type))
        const handler = Array.from(element.attributes).find(({ name }) => /^on/i.test(name))
        if (handler) odd.push(element.outerHTML.slice(0, 200))
      }
      for (const link of message.querySelectorAll<HTMLAnchorElement>('a[href]')) {
        if (!/^(?:https?|mailto|blob|vexora):/.test(link.protocol)) odd.push(link.outerHTML.slice(0, 200))
      }
    }
    return odd
  })
  expect(odd).toEqual([])

  // The page itself may ask nobody else, and the relay here has no way out.
  await page.route(/\/relay\/picture\?url=https%3A%2F%2Fpictures\.example%2Fbay\.svg$/, (route) =>
    route.fulfill({
      contentType: 'image/svg+xml',
      body: '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>',
    }),
  )
  await page.locator('#chatsPanelList175 [data-panel-chat175="b"]').click()
  await page.getByRole('button', { name: 'Show picture from pictures.example' }).click()
  await expect
    .poll(() => page.getByAltText('The bay').evaluate((picture: HTMLImageElement) => picture.naturalWidth))
    .toBe(9)
  expect(found).toEqual([])
})
