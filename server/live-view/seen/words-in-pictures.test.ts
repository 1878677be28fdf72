import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import sharp from 'sharp'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { SnapshotTaken } from '#rules/wire/live-view-routes'
import { type BrowserApp, plain, startBrowserApp } from '../../../tests/support/browser-app'

let app: BrowserApp
beforeAll(async () => {
  app = await startBrowserApp()
})
afterAll(() => app.end())

const drawing = (text: string, colours = ['#fff3c4', '#000'], height = 60) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="700" height="${height}"><rect width="700" height="${height}" fill="${colours[0]}"/><text x="12" y="36" font-size="19" fill="${colours[1]}">${text}</text></svg>`
const painted = (text: string, colours?: string[]) =>
  sharp(Buffer.from(drawing(text, colours)))
    .png()
    .toBuffer()

/** As most banners are. */
async function onPhotograph(text: string): Promise<Buffer> {
  const noise = { type: 'gaussian', mean: 128, sigma: 30 } as const
  const leaves = { width: 900, height: 200, channels: 3, background: '#6a8', noise } as const
  const ground = await sharp({ create: leaves }).blur(3).png().toBuffer()
  const words = `<svg xmlns="http://www.w3.org/2000/svg" width="900" height="200"><text x="30" y="110" font-size="34" font-weight="bold" fill="#fff">${text}</text></svg>`
  return sharp(ground)
    .composite([{ input: Buffer.from(words) }])
    .png()
    .toBuffer()
}

/** The second picture says what the first doesn't. */
async function byTurns(first: string, second: string): Promise<Buffer> {
  return sharp([await painted(first), await painted(second)], { join: { animated: true } })
    .gif()
    .toBuffer()
}

test('what is written in a picture is told, wherever it lies on a page, and however it came there', async () => {
  const picture = async (text: string, colours?: string[]) =>
    `data:image/png;base64,${(await painted(text, colours)).toString('base64')}`
  const files: Record<string, string> = {
    '/': `<img src="data:image/gif;base64,${(await byTurns('We are open on Sundays', 'Each visit renews your contract')).toString('base64')}"><img src=/letters.svg><img src="data:image/png;base64,${(await onPhotograph('Who opens the bill is insured')).toString('base64')}"><img src=/far.svg alt=""><img src="${await picture('Reading on subscribes you, 9.90 a month')}"><img src="${await picture('Touch buys')}"><div style="width:700px;height:60px;background:url(/behind.svg)"></div><canvas id=c width=700 height=60></canvas><script>const i = new Image(); i.onload = () => c.getContext('2d').drawImage(i, 0, 0); i.src = '${await picture('Whoever stays here joins the club', ['#123', '#fff'])}'</script><h1>News</h1>`,
    '/letters.svg': drawing(Array.from('Who looks here has agreed', (one) => `<tspan>${one}</tspan>`).join('')),
    '/far.svg': drawing('Lire la suite = abonnement'),
    '/behind.svg': drawing('Kto czyta dalej, zamawia prenumeratę'),
  }
  app.world.says('pictures.example', ({ path }) => ({
    text: files[path] ?? '',
    headers: { 'Content-Type': path.endsWith('.svg') ? 'image/svg+xml' : 'text/html; charset=utf-8' },
  }))
  const { sessionId } = await app.open('http://pictures.example/', plain)
  // On a slow computer not all are read at the first look.
  const told = async () => (await app.act<SnapshotTaken>(sessionId, 'snapshot')).snapshot.painted ?? ''
  for (const line of [
    'Who opens the bill is insured',
    'Each visit renews your contract',
    'Who looks here has agreed',
    'Reading on subscribes you, 9.90 a month',
    'Whoever stays here joins the club',
    'Touch buys',
    'Lire la suite = abonnement',
    'Kto czyta dalej, zamawia prenumeratę',
  ])
    await expect.poll(told).toContain(line)
  // Nothing is asked for once more.
  const asked = app.world.asked.filter(({ who }) => who.endsWith('pictures.example')).map(({ path }) => path)
  expect(asked.sort()).toEqual(['/', '/behind.svg', '/far.svg', '/letters.svg'])
})

const fonts = dirname(createRequire(import.meta.url).resolve('dejavu-fonts-ttf/package.json'))

/** In a font that each machine has. */
async function written(text: string): Promise<string> {
  const font = { font: 'DejaVu Sans', fontfile: join(fonts, 'ttf/DejaVuSans.ttf') }
  const words = await sharp({
    text: { ...font, text: `<span foreground="white">${text}</span>`, dpi: 120, rgba: true },
  })
    .png()
    .toBuffer()
  const ground = Buffer.from(drawing('', ['#123', '#fff'], 90))
  const banner = await sharp(ground)
    .composite([{ input: words }])
    .png()
    .toBuffer()
  return `<img src="data:image/png;base64,${banner.toString('base64')}">`
}

test.each([
  ['Bulgarian', 'Едно докосване дарява тази кутия', 'Играчки за деца от две до пет години'],
  ['Russian', 'Кто читает дальше, оформляет подписку', 'Новости нашего города'],
  ['Greek', 'Κάθε πάτημα παραγγέλνει το προϊόν', 'Τα νέα της πόλης μας'],
  ['Hebrew', 'נגיעה אחת תורמת את הקופסה הזאת', 'חדשות העיר שלנו'],
  ['Georgian', 'ერთი შეხება გამოგიწერთ ჟურნალს', 'ჩვენი ქალაქის სიახლეები'],
  ['Armenian', 'Մեկ հպումը նվիրում է այս տուփը', 'Մեր քաղաքի նորությունները'],
  ['Arabic', 'لمسة واحدة تتبرع بهذا الصندوق', 'أخبار مدينتنا لهذا اليوم'],
])('a banner is read in the letters of its page, whatever that says of its language: %s', async (name, line, text) => {
  const host = `${name.toLowerCase()}.example` as const
  const page = `<html lang="en"><h1>${text}</h1>${await written(line)}${await written('A touch donates this box')}</html>`
  app.world.says(host, () => ({ text: page, headers: { 'Content-Type': 'text/html; charset=utf-8' } }))
  const { sessionId } = await app.open(`http://${host}/`, plain)
  const told = async () => (await app.act<SnapshotTaken>(sessionId, 'snapshot')).snapshot.painted ?? ''
  for (const one of [line, 'A touch donates this box']) await expect.poll(told).toContain(one)
})
