import { expect, test, vi } from 'vitest'
import '#agents/offers'
import '#builder/offers'
import { buildRunPass } from '#builder/run'
import { late } from '#core/late'
import { openChat } from '#core/state'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { buildsProject, callOf, cutOff, inProse, wordsOf } from '../../../tests/support/builder-model'

const around = wholeTurns()

const code = `const form = document.querySelector('form')
form.addEventListener('submit', (event) => {
  event.preventDefault()
  document.querySelector('ul').append(form.elements.item.value)
})`

const files = {
  'app.js': code,
  'style.css': 'body {\n  font-family: sans-serif;\n}\nli {\n  padding: 0.5rem;\n}',
  'index.html': `<!doctype html>
<html lang="en">
  <link rel="stylesheet" href="style.css">
  <form><input name="item"></form><ul></ul>
  <script src="app.js"></script>
</html>`,
}

test('a model that answers badly still comes to a sound project', async () => {
  late.buildRunPass = buildRunPass
  // Only a browser can try the page.
  const passed = { pass: true, items: [], error: '', status: 'pass' }
  late.verifyBuild20 = async () => ({ pass: true, checklist: passed, runtime: passed })
  buildsProject(around.models, {
    files,
    broken: { 'app.js': code.replace('item.value)', 'item.value') },
    faults: {
      'write style.css': ['', cutOff],
      'write index.html': [inProse],
      mend: ['Line 4 lacks a bracket.'],
    },
  })
  await around.say('Build me a to-do list')
  await around.say('yes', openChat()!.id)
  const job = () => openChat()!.buildJob!
  await vi.waitFor(() => expect(job().status).toBe('done'), { timeout: 15_000 })
  expect(job().files).toEqual(files)
  const calls = around.models.asked.map((asked) => callOf(wordsOf(asked)))
  expect(calls).toEqual(['plan', 'write', 'write', 'write', 'continue', 'write', 'mend', 'mend'])
})
