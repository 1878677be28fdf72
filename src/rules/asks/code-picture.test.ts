import { expect, test } from 'vitest'
import { codePicture } from '#rules/asks/code-picture'

test.each([
  ['Draw this code as an image:', true],
  ['Mach den Code als Bild', true],
  ['Why does this give a wrong image?', false],
  ['Make this code shorter', false],
])('"%s" with code wants a picture of it: %s', (own, wants) => {
  expect(codePicture(`${own}\n\n\`\`\`js\nconst a = 1\n\`\`\``, own)).toBe(wants ? 'const a = 1\n' : null)
})
