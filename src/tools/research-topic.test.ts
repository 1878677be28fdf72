import { expect, test } from 'vitest'
import { researchTopic } from '#tools/research-topic'

test.each([
  ['Recherchier mal gründlich, welche Wärmepumpe sich lohnt', 'welche Wärmepumpe sich lohnt'],
  ['research thoroughly which heat pump pays off', 'which heat pump pays off'],
  ['Research on the web for solar sails', 'solar sails'],
  ['investigate in detail: heat pumps', 'heat pumps'],
  ['Investiga a fondo las bombas de calor', 'las bombas de calor'],
  ['Recherchiere Genauigkeit von Thermometern', 'Genauigkeit von Thermometern'],
  ['who invented the heat pump', null],
])('%s', (text, topic) => {
  expect(researchTopic(text)).toBe(topic)
})
