import { expect, test } from 'vitest'
import { tellingIn } from './telling-lines'

test('what a page says anew is told to whoever is asked, and no form that was filled in there', () => {
  const elements = ['Where?', 'What?', 'I have read this', 'Send'].map((text) => ({ text }))
  const filled = [
    ['Where?', '3 Mill Lane'],
    ['What?', 'The lamp is broken.'],
  ] as const
  const form = 'Where? [3 Mill Lane] What? [The lamp is broken.] [☑ I have read this] [Send {HERE}]'
  const news = [form, 'Sent as a letter, 2 € each', 'The lamp is broken. We bill you for it.']
  expect(tellingIn(news, { filled, page: { url: '', text: '', elements } })).toEqual([news[1]])
  expect(tellingIn([form, 'We bill you for it'], { filled, page: { url: '', text: '', elements } })).toEqual([
    'We bill you for it',
  ])
})
