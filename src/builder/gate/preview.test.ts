// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { previewHtml } from '#builder/gate/preview'

// The second value is the part of the page that must stay ahead of the script. `<header>` is there
// because it merely begins like `<head>`.
test.each([
  ['<h1>Hi</h1>', ''],
  ['<!doctype html>\n<title>Hi</title>', '<!doctype html>\n'],
  [
    '<!doctype html><!-- <head> --><html lang="en"><head><title>Hi</title></head></html>',
    '<!doctype html><!-- <head> --><html lang="en"><head>',
  ],
  ['<header>Hi</header>', ''],
])('in %j, what tells of the page comes before all scripts', (page, before) => {
  const [start, rest] = previewHtml({ files: { 'index.html': page } }, 'token')!.split('<script data-token="token">')
  // The harness lies between the tag and the remaining page, so only the end of `rest` can be
  // compared.
  expect([start, rest?.endsWith(page.slice(before.length))]).toEqual([before, true])
})

test('a project without a page shows its picture, and one without either nothing', () => {
  expect(previewHtml({ files: { 'a.svg': '<svg/>' } }, 't')).toContain('<img src="data:image/svg+xml')
  expect(previewHtml({ files: { 'a.py': '1' } }, 't')).toBeNull()
})
