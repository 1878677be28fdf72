/*
 * Paints traces into a bare message row and reads them back from the page, with `runningStep`
 * taking its text from the same markup.
 */
import { expect, test } from 'vitest'
import { addTrace, runningStep } from '#talk/step-trace'

test('the steps of a running turn stand above its words, and each report replaces the last', () => {
  document.body.innerHTML = '<div id="row"><div class="content"><b>Vexora</b><div class="text">Hi</div></div></div>'
  const row = document.getElementById('row')
  addTrace(row, ['> Running: old'])
  addTrace(row, ['✓ Read <b>', '✕ Search', '… Thinking', '> Running: ls'])
  // Matches come in document order, and `.trace + .text` finds the words only if they directly
  // follow the trace.
  const steps = [...document.querySelectorAll('.trace + .text, .trace > *')]
  // A line starting with "…" has no state, which leaves a trailing space in its class.
  expect(steps.map((step) => `${step.className.trim()}: ${step.textContent}`)).toEqual([
    'step ok: ✓ Read <b>',
    'step err: ✕ Search',
    'step: … Thinking',
    'step run: > Running: ls',
    'text: Hi',
  ])
  expect(runningStep(row)).toBe('Running: ls')
})

test('without a row there is nothing to show it in', () => {
  addTrace(null, ['> Running'])
  expect(runningStep(null)).toBe('')
})
