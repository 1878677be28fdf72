import { expect, test } from 'vitest'
import { manuscriptIn } from '#rules/answers/manuscript'

const letter = '# Offer\n\nDear Ann,\n\nplease let me know if you want to change the date.\n\nKind regards\nBob'

test.each([
  ['bare', letter],
  ['fenced', `Here it is:\n\n\`\`\`markdown\n${letter}\n\`\`\`\n\nEnjoy!`],
  ['with talk before', `Sure! Here is your letter:\n\n---\n\n${letter}`],
  ['with talk behind', `${letter}\n\n---\n\nWould you like me to change the tone?`],
  ['with talk right behind a rule', `${letter}\n---\nLet me know if you need any adjustments or changes!`],
  ['with talk in Chinese', `${letter}\n\n如果您需要修改或补充内容，请告诉我。`],
])('a document that comes %s is nothing but the document', (_, reply) => {
  expect(manuscriptIn(reply)).toBe(letter)
})

test.each([
  '**Grey Heron Carpentry**\n8 Mill Road\n\n# Invoice',
  '# Invoice\n\n---\n\nThank you for your custom!',
  '# Notice\n\nI give notice.\n\nKind regards\n\n____',
  '# Guide\n\n```bash\nnpm start\n```\n\nThat is all.',
])('nothing of a document is taken for talk: %j', (text) => {
  expect(manuscriptIn(text)).toBe(text)
})
