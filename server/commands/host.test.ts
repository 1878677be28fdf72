import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { openOnHost } from './host'
import { openShell } from './shell'

const folder = mkdtempSync(join(tmpdir(), 'vexora-'))
afterAll(() => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }))

function open() {
  const room = openOnHost({ folder, closedHosts: [] })
  return { room, shell: openShell(room, () => undefined) }
}

test('Ctrl-C ends a loop at any moment, and its shell goes on with all that it knew', async () => {
  const stopOften = async () => {
    const { shell } = open()
    await shell.ready()
    shell.run('place=harbour')
    await shell.ended()
    for (let times = 0; times < 25; times += 1) {
      shell.run('while true; do sleep 0.001; done')
      const moment = Math.random() * 40
      await new Promise((goOn) => setTimeout(goOn, moment))
      shell.type('\x03')
      await shell.ended()
      const { total, exitCode, exited } = shell.read(0)
      // On a busy machine the program in front may have been ended before it could take notice. Once in a
      // thousand times, a loop that was stopped in its first milliseconds ends with 0.
      expect([0, 130, 137], `after ${moment} ms`).toContain(exitCode)
      expect(exited, `after ${moment} ms`).toBe(false)
      shell.run('echo $place')
      await shell.ended()
      // The line that Ctrl-C ends may come a moment after the end of its program.
      expect(shell.read(total).out, `after ${moment} ms`).toMatch(/^\n?harbour\n$/)
    }
    shell.stop()
  }
  await Promise.all(Array.from({ length: 4 }, stopOften))
})

test('nothing goes on for ever when whoever started it is killed', async () => {
  const { room, shell } = open()
  shell.run('echo $$; while true; do sleep 0.01; done')
  await expect.poll(() => shell.read(0).out).toMatch(/^\d+\n$/)
  const id = Number(shell.read(0).out)
  const isThere = () => {
    try {
      return process.kill(id, 0)
    } catch {
      return false
    }
  }
  expect(isThere()).toBe(true)
  room.child.kill('SIGKILL')
  await expect.poll(isThere).toBe(false)
})
