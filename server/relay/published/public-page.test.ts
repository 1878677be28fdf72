/*
 * Runs readPublicPage against real HTTP servers on the loopback address, and previewOf on pages
 * written out by hand. Cases that need their server reached say through `only` which hosts count
 * as private, and `asked` shows which requests really arrived there.
 */
import { createServer, type RequestListener } from 'node:http'
import type { AddressInfo } from 'node:net'
import { gzipSync } from 'node:zlib'
import { expect, onTestFinished, test } from 'vitest'
import { previewOf } from './preview'
import { readPublicPage } from './public-page'

/** A site at 127.0.0.1, which is also known as localhost. */
async function site(listener: RequestListener): Promise<{ port: number; asked: string[] }> {
  const asked: string[] = []
  const server = createServer((request, response) => {
    // Noted before the listener runs, so a request counts even if it is never answered in full.
    asked.push(request.url!)
    listener(request, response)
  })
  // Port 0 lets the system choose a free one, which is known only once the server listens.
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready))
  onTestFinished(() => {
    // An answer that never ends would otherwise keep its connection, and with it the server, open.
    server.closeAllConnections()
    server.close()
  })
  return { port: (server.address() as AddressInfo).port, asked }
}

/**
 * Without hosts nothing is private, which lets the tests reach 127.0.0.1.
 */
const only = (...hosts: string[]) => ({ isPrivate: (host: string) => hosts.includes(host) })

test('follows redirects and reads what is packed', async () => {
  const { port } = await site((request, response) => {
    if (request.url === '/old') return response.writeHead(302, { Location: '/new' }).end()
    response.writeHead(200, { 'Content-Type': 'text/html; charset=iso-8859-1', 'Content-Encoding': 'gzip' })
    // In Latin-1 the é is the single byte E9, which is not valid UTF-8 by itself. 'café' comes out
    // only if the body is unpacked and the charset of the header is then heeded.
    response.end(gzipSync(Buffer.from('caf\xe9', 'latin1')))
  })
  expect(await readPublicPage(`http://127.0.0.1:${port}/old`, only())).toEqual({
    url: `http://127.0.0.1:${port}/new`,
    type: 'text/html; charset=iso-8859-1',
    text: 'café',
  })
})

test('never asks a private host, be it named, behind a redirect or behind a public name', async () => {
  const { port, asked } = await site((_, response) => {
    response.writeHead(302, { Location: `http://localhost:${port}/private` }).end()
  })
  expect(await readPublicPage(`http://127.0.0.1:${port}/named`, only('127.0.0.1'))).toBeNull()
  // The name itself is not on the list; what it resolves to is. Both loopback addresses are
  // listed, as localhost may lead to either.
  expect(await readPublicPage(`http://localhost:${port}/behind-a-name`, only('127.0.0.1', '::1'))).toBeNull()
  expect(await readPublicPage(`http://127.0.0.1:${port}/redirect`, only('localhost'))).toBeNull()
  // Only the third call got as far as the server, and its redirect to /private was not followed.
  expect(asked).toEqual(['/redirect'])
})

test.each([
  'http://127.0.0.1:1/',
  'http://[::1]/',
  'http://[::ffff:10.0.0.1]/',
  'http://2130706433/',
  'http://169.254.169.254/latest/meta-data',
  'http://router.local/',
  'file:///etc/passwd',
  'nonsense',
])('%s is no public page', async (address) => {
  expect(await readPublicPage(address)).toBeNull()
})

test('cuts what is too long, counted after unpacking', async () => {
  const { port } = await site((_, response) => {
    response.writeHead(200, { 'Content-Encoding': 'gzip' }).end(gzipSync(Buffer.alloc(20_000_000, 'a')))
  })
  // Being cut is no reason for null here: the first 1,000 letters of 20,000,000 are a good answer.
  const page = await readPublicPage(`http://127.0.0.1:${port}/`, { ...only(), bytes: 1000 })
  expect(page?.text).toBe('a'.repeat(1000))
})

test('gives up on a site that never finishes', async () => {
  // The status 200 does arrive, so it is the time limit alone that makes this null.
  const { port } = await site((_, response) => void response.writeHead(200).write('<title>'))
  expect(await readPublicPage(`http://127.0.0.1:${port}/`, { ...only(), milliseconds: 100 })).toBeNull()
})

test('a preview takes what the page says of itself', () => {
  // Single quotes around double ones, and `content` before `property`: neither may change what is
  // found.
  const text = `<head><title>Plain &amp; simple</title>
    <meta name="description" content='It&#39;s "here"'><meta content="/a.png" property="og:image">`
  const page = { url: 'https://www.lakes.example/x', type: 'text/html', text }
  expect(previewOf(page)).toEqual({
    ok: true,
    url: page.url,
    title: 'Plain & simple',
    description: 'It\'s "here"',
    image: 'https://www.lakes.example/a.png',
    host: 'lakes.example',
  })
  // The tag stands last and still beats the title tag, since preference counts and not position.
  const named = { ...page, text: `${text}<meta property="og:title" content="Lakes">` }
  expect(previewOf(named).title).toBe('Lakes')
  expect(previewOf({ ...page, text: '<meta property="og:image" content="javascript:alert(1)">' }).image).toBe('')
})
