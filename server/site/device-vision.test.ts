/*
 * Checks when pages are told of the model on the device, and what the server fetches for them. The
 * first test reads the settings that pages get, and the second replaces fetch, so that it sees
 * which address and headers leave the server.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { localApp } from '../../tests/support/local-app'

afterEach(() => vi.unstubAllGlobals())

/**
 * The slash at the end has to be gone before the file's path is joined on, or the address would
 * hold two.
 */
const model = { VISION_MODEL_URL: 'https://models.example/small/' }

function withProgram(): string {
  const dataDir = mkdtempSync(join(tmpdir(), 'vexora-'))
  // The folder's name is the version, and pages get it as part of the path.
  mkdirSync(join(dataDir, 'device-vision/4.3.2'), { recursive: true })
  writeFileSync(join(dataDir, 'device-vision/4.3.2/transformers.js'), 'export {}')
  return dataDir
}

test('pages hear of it only where both its program and its model are there', async () => {
  const told = async (settings: Record<string, string>) =>
    (await (await localApp(settings).ask('/vexora-settings.json')).json()).services.vision
  expect(await told(model)).toBeUndefined()
  expect(await told({ DATA_DIR: withProgram() })).toBeUndefined()
  expect(await told({ DATA_DIR: withProgram(), ...model })).toBe('/device-vision/4.3.2')
})

test('the model comes through this server, in parts too, and nothing else does', async () => {
  // The cookie stands for the headers that must not be passed on.
  const outside = vi.fn(async (_address: string, _request: { headers: object }) => {
    return new Response('0', { status: 206, headers: { 'Content-Range': 'bytes 0-0/9', 'Set-Cookie': 'a=b' } })
  })
  vi.stubGlobal('fetch', outside)
  const { ask } = localApp({ DATA_DIR: withProgram(), ...model })
  const base = '/device-vision/4.3.2'
  const part = await ask(`${base}/model/onnx/decoder_q8.onnx`, { headers: { Range: 'bytes=0-0' } })
  expect([part.status, part.headers.get('Content-Range'), part.headers.get('Set-Cookie')]).toEqual([
    206,
    'bytes 0-0/9',
    null,
  ])
  expect(outside.mock.calls[0]![0]).toBe('https://models.example/small/onnx/decoder_q8.onnx')
  expect(outside.mock.calls[0]![1].headers).toMatchObject({ Range: 'bytes=0-0' })
  // In turn: climbing out of the model's folder, one folder more than the route takes, and two
  // files of the data folder that are no programs.
  for (const path of ['/model/..%2f..%2fsecret.json', '/model/a/b/c.json', '/client-token', '/..%2f..%2fsecrets-key']) {
    expect((await ask(base + path)).status).toBe(404)
  }
  // Still the one call from above, so the refused paths were turned away before any fetch.
  expect(outside).toHaveBeenCalledOnce()
})
