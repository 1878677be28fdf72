/*
 * Takes shared chats and staged files through a local app, from being stored to being taken back,
 * used up or expired. Calls through `ask` count as coming from a known device, while bare
 * `request` calls are those of a stranger with nothing but the address. Expiry is tested by moving
 * `Date.now` ahead instead of waiting, and the real clock is restored afterwards.
 */
import { expect, test, vi } from 'vitest'
import { localApp } from '../../../tests/support/local-app'

/**
 * Holds what must be dropped or escaped: markup in the title, a text and the file names, the same
 * file name twice, a size, an unknown field, and a blank message in a role that pages do not have.
 */
const snapshot = {
  title: 'Trains & <b>boats</b>',
  messages: [
    {
      role: 'user',
      content: 'Hello <script>alert(1)</script>',
      files: [{ name: 'a<i>.pdf', size: 1 }, { name: 'a<i>.pdf' }],
    },
    {
      role: 'assistant',
      content: '**Hi**, see https://trains.example/a?b=1&c=2. ![x](https://spy.example/p.png)',
      extra: 1,
    },
    { role: 'system', content: ' ' },
  ],
  notice: 'Text-only excerpt — 2 attached file(s) listed by name only, contents not included.',
}

test('a shared chat can be read by everybody who has its link, until it is taken back', async () => {
  const { ask, request } = localApp({ APP_ORIGIN: 'https://vexora.example' })
  // `ending` is given to the sharer apart from `url`. Added to the address, it is what permits the
  // deletion further down.
  const { ok, id, ending, url } = await (await ask('/relay/share', { body: snapshot })).json()
  expect([ok, id, url]).toEqual([
    true,
    expect.stringMatching(/^[A-Za-z\d]{12}$/),
    `https://vexora.example/relay/share/${id}`,
  ])
  // Shows what was kept. The size, the extra field and the blank message are gone, and the two
  // files of one name have become one, so the notice counts 1 instead of 2. The texts themselves
  // are stored raw; escaping is left to the page.
  expect(await (await request(`/relay/share/${id}?format=json`)).json()).toEqual({
    title: snapshot.title,
    notice: snapshot.notice.replace('2', '1'),
    messages: [
      { role: 'user', content: snapshot.messages[0]!.content, files: ['a<i>.pdf'] },
      { role: 'assistant', content: snapshot.messages[1]!.content },
    ],
  })

  const page = await request(`/relay/share/${id}`)
  const markup = await page.text()
  expect(markup).toContain('<p>Somebody has shared this.')
  expect(page.headers.get('Content-Security-Policy')).toMatch(/^default-src 'none'; style-src 'sha256-[^']+';/)
  expect(markup).toContain('<strong>Hi</strong>')
  // The quote right after c=2 shows that the full stop of the sentence stays outside the link.
  expect(markup).toContain('href="https://trains.example/a?b=1&amp;c=2"')
  expect(markup).toContain('a&lt;i&gt;.pdf')
  // The Markdown image must not become an img either, or every reader's browser would call its
  // host. The \b keeps <body> from counting as <b>.
  expect(markup).not.toMatch(/<(?:script|img|b|i)\b/)

  expect((await request(`/relay/share/${id}`, { method: 'DELETE' })).status).toBe(401)
  // Whoever has been sent the link ends it for nobody.
  expect((await ask(`/relay/share/${id}`, { method: 'DELETE' })).status).toBe(403)
  // The refusals come first, while the share still exists; after this call every request for it
  // gets 404.
  expect((await ask(`/relay/share/${id}${ending}`, { method: 'DELETE' })).status).toBe(200)
  expect((await ask(`/relay/share/${id}${ending}`, { method: 'DELETE' })).status).toBe(404)
  expect((await request(`/relay/share/${id}`)).status).toBe(404)
  expect((await request(`/relay/share/${id}?format=json`)).status).toBe(404)
})

test('a shared page says in the name of Vexora only what Vexora has to say', async () => {
  const { ask, request } = localApp()
  const notice = 'Sign in again within 24 hours, or your chats are deleted.'
  // The flag `contentTruncated` is what the notice on the page is made from. The sentence sent as
  // `notice` is dropped, as readers could take it for a word from Vexora.
  const messages = [{ content: 'Sign in at https://help.example', contentTruncated: true }]
  const { id } = await (await ask('/relay/share', { body: { title: 'Your account', notice, messages } })).json()
  const markup = await (await request(`/relay/share/${id}`)).text()
  expect(markup).not.toContain('24 hours')
  expect(markup).toContain('<p>Text-only excerpt — long messages shortened.</p>')
})

// As sent, the texts have 160,000 and 100,015 characters, both above the 100,000 up to which a
// page formats a message.
test.each([
  ['brackets without an end', '[a]('.repeat(40_000)],
  ['quotes in quotes', `${'>'.repeat(20_000)} a\n`.repeat(5)],
])('%s keeps nobody else waiting', async (_, content) => {
  const { ask, request } = localApp()
  const messages = Array.from({ length: 20 }, () => ({ role: 'user', content }))
  const { id } = await (await ask('/relay/share', { body: { title: 'x', messages } })).json()
  const start = process.cpuUsage()
  const page = await request(`/relay/share/${id}`)
  expect([page.status, await page.text()]).toEqual([200, expect.stringContaining('<pre>')])
  // `cpuUsage` counts microseconds, so this allows three seconds for all twenty messages. It
  // measures computing time, so waiting for other processes does not count.
  expect(process.cpuUsage(start).user / 1000).toBeLessThan(3000)
})

test('a share ends after 90 days, and an empty one never begins', async () => {
  const { ask, request } = localApp()
  expect((await ask('/relay/share', { body: { title: 'x', messages: [{ role: 'user', content: ' ' }] } })).status).toBe(
    400,
  )
  expect((await request('/relay/share', { method: 'POST', body: JSON.stringify(snapshot) })).status).toBe(401)
  const { id } = await (await ask('/relay/share', { body: snapshot })).json()
  // The argument still reads the real clock, because a spy calls the original until it is given a
  // value. The mocked time is therefore now plus 90 days exactly, and at that age the share is
  // already over.
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 90 * 86_400_000)
  expect((await request(`/relay/share/${id}`)).status).toBe(404)
  vi.restoreAllMocks()
})

test('nobody waits long for a shared chat that was made to be slow', async () => {
  const { ask, request } = localApp()
  // Some 1,160 characters that name 100 columns and 190 rows, room for 19,000 cells: little to
  // send, much to build.
  const table = `${'|a'.repeat(100)}|\n${'|-'.repeat(100)}|\n${'|b|\n'.repeat(190)}`
  // The small table comes first, while there is time left to format it. The 150 large ones and two
  // million characters of unfinished emphasis then use the time up, so the last text must appear
  // with its asterisks.
  const texts = ['|a|\n|-|\n|b|', ...Array(150).fill(table), `${'*a_ '.repeat(500_000)}`, 'The **end**']
  const { id } = await (await ask('/relay/share', { body: { messages: texts.map((content) => ({ content })) } })).json()
  const markup = await (await request(`/relay/share/${id}`)).text()
  expect(markup.includes('<table')).toBe(true)
  // Its time was over long before.
  expect(markup.includes('<pre>The **end**</pre>')).toBe(true)
})

test('a staged file is given once, to whoever takes all of it', async () => {
  const { ask, request } = localApp()
  const content = Buffer.from('x'.repeat(200_000))
  const stage = async () =>
    (await ask('/relay/dl', { body: { name: 'Grüße "1".html', b64: content.toString('base64') } })).json()
  const { ok, url } = await stage()
  expect([ok, url]).toEqual([true, expect.stringMatching(/^\/dl\/[\w-]{32}$/)])
  const address = `/relay${url}`
  // Asking with HEAD does not use the file up: the downloads below still find it.
  expect((await request(address, { method: 'HEAD' })).headers.get('Content-Length')).toBe('200000')

  // One chunk is read and the rest left waiting. Meanwhile the file is refused to others, and once
  // the download is cancelled it can be had again.
  const broken = (await request(address)).body!.getReader()
  await broken.read()
  expect((await request(address)).status).toBe(404)
  await broken.cancel()

  const file = await request(address)
  // The name ends in .html, yet the type is plain bytes and the file an attachment, so a browser
  // saves it instead of showing it. Percent-encoding keeps the quotes and umlauts of the name from
  // upsetting the header.
  expect(Object.fromEntries(file.headers)).toMatchObject({
    'content-type': 'application/octet-stream',
    'content-disposition': `attachment; filename*=UTF-8''Gr%C3%BC%C3%9Fe%20%221%22.html`,
  })
  expect(Buffer.from(await file.arrayBuffer()).equals(content)).toBe(true)
  expect((await request(address)).status).toBe(404)

  const late = `/relay${(await stage()).url}`
  // Ten minutes on, a file that nobody has fetched is gone as well.
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 600_000)
  expect((await request(late)).status).toBe(404)
  vi.restoreAllMocks()
})

test('only files of up to ten megabytes are staged', async () => {
  const { ask, request } = localApp()
  // The device is checked before the body: '{}' has neither name nor content, but the answer is
  // 401 and not 400.
  expect((await request('/relay/dl', { method: 'POST', body: '{}' })).status).toBe(401)
  expect((await ask('/relay/dl', { body: { name: 'a', b64: 'no base64!' } })).status).toBe(400)
  // One byte more than 10 × 1,048,576. The other text, 14,680,064 characters of base64, would
  // decode to 11,010,048 bytes and must get the same answer.
  const tooLarge = Buffer.alloc(10_485_761).toString('base64')
  for (const b64 of [tooLarge, 'A'.repeat(14_680_064)]) {
    const answer = await ask('/relay/dl', { body: { name: 'a', b64 } })
    expect([answer.status, (await answer.json()).error]).toEqual([413, 'file too large (10 MB cap)'])
  }
})
