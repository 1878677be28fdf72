import { expect, test } from 'vitest'
import { readPlan, researchOrder } from '#rules/asks/research-asks'
import { expectQuick } from '../../../tests/support/hostile'

test.each([
  ['Research thoroughly which heat pump suits an old house', 'which heat pump suits an old house'],
  ['Please research heat pumps for old houses in depth.', 'heat pumps for old houses'],
  ['Can you do some thorough research on tides?', 'tides?'],
  ['Research how tides work', 'how tides work'],
  ['Deep research: solar sails', 'solar sails'],
  [
    'Recherchiere gründlich, welche Wärmepumpe zu einem alten Haus passt',
    'welche Wärmepumpe zu einem alten Haus passt',
  ],
  ['Mach bitte eine Recherche zu Balkonkraftwerken', 'Balkonkraftwerken'],
  ['Investiga a fondo qué bomba de calor conviene', 'qué bomba de calor conviene'],
  ['请深入研究一下哪种热泵适合老房子', '哪种热泵适合老房子'],
  ['古い家に合うヒートポンプを徹底的に調べて', '古い家に合うヒートポンプ'],
])('%s orders research', (text, topic) => {
  expect(researchOrder(text)).toBe(topic)
})

test.each([
  'Research shows that cats sleep a lot. Why?',
  'Research methods in psychology',
  'Research paper on tides: write an introduction',
  'My research is about tides',
  'What is research?',
  'How do I research a topic?',
  'Is market research worth it?',
  'Write a research question about tides',
  'Die Recherche war gut',
  'Recherche',
  'Ich recherchiere gerade für ein Buch',
  'La investigación terminó ayer',
  '研究表明猫很能睡，为什么？',
  '我的研究方向是什么？',
  '研究生怎么申请？',
  'Explain deep learning in depth',
  'research',
])('%s orders none', (text) => {
  expect(researchOrder(text)).toBeNull()
})

test('a plan is read from lines, however a small model has dressed them', () => {
  const plan =
    '1. Which kinds are there? | heat pump types\n- **What do they cost?** | "heat pump cost"\nThat is my plan.'
  expect(readPlan(`Here it is:\n${plan}\n* Again? | Heat pump cost`)).toEqual([
    { asks: 'Which kinds are there?', query: 'heat pump types' },
    { asks: 'Again?', query: 'Heat pump cost' },
  ])
  expect(readPlan('NONE.')).toBeNull()
  expect(readPlan('I would look at costs.')).toEqual([])
})

test('hostile text takes no time', () => {
  expectQuick(
    (text) => [researchOrder(text), researchOrder(text.slice(0, 600)), readPlan(text)],
    ['please ', 'research thoroughly ', 'research a ', '| ', '"\n', '帮我'],
  )
})
