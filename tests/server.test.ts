/*
 * Talks to the relay over plain HTTP, without a page, to check that an aborted request also ends
 * at the model and that a stored chat outlives a killed server.
 */
import { expect } from 'vitest'
import { test } from './support/app'
import { never } from './support/model-server'

test('Stop reaches the model, even while it says nothing; a server that is killed has lost nothing, and open pages go on with their token', async ({
  app,
  models,
}) => {
  const { token } = await (await fetch(`${app.address}/vexora-settings.json`)).json()
  const headers = { 'X-Vexora-Client': token, 'Content-Type': 'application/json' }
  // The first request gets some words and then no end, the second not even a word.
  models.reply({ text: 'one two', rest: never }, { silent: 'after head' })
  const ask = (signal: AbortSignal) => {
    const body = JSON.stringify({ messages: [{ role: 'user', content: 'Hi' }], stream: true })
    return fetch(`${app.address}/relay/chat`, { method: 'POST', headers, body, signal })
  }
  const [speaking, silent] = [new AbortController(), new AbortController()]
  const response = await ask(speaking.signal)
  expect(response.ok).toBe(true)
  speaking.abort()
  // The catch is attached at once, so the later abort becomes the name of the error instead of an
  // unhandled rejection.
  const waiting = ask(silent.signal).catch((error) => error.name)
  // The second request must have reached the model before it is aborted.
  await expect.poll(() => models.asked.length).toBe(2)
  silent.abort()
  expect(await waiting).toBe('AbortError')
  await expect.poll(() => models.asked.map(({ stopped }) => stopped)).toEqual([true, true])

  const history = `${app.address}/relay/history/0123456789abcdef`
  const body = JSON.stringify({ chatId: 'a', chat: { title: 'Lakes' } })
  expect((await fetch(history, { method: 'PUT', headers, body })).ok).toBe(true)
  await app.kill()
  await app.restart()
  // The headers still carry the token from before the kill.
  expect(await (await fetch(history, { headers })).json()).toEqual({ ok: true, chats: { a: { title: 'Lakes' } } })
})
