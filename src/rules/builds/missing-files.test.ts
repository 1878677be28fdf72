/*
 * Small builds, written out as maps from path to text, go through verifyBuildInterfaces and are
 * compared with the references it should report as missing. The rows share one check, which takes
 * the page's path from the first key, so a row has to hold exactly one page and name it first. The
 * last test feeds it markup that never closes.
 */
import { expect, test } from 'vitest'
import { type Files, verifyBuildInterfaces } from '#rules/builds/missing-files'
import { expectQuick } from '../../../tests/support/hostile'

const script = (src: string) => `<script defer src="${src}"></script>`

// A leading slash is tried in two places: "/b.js" in templates/a.html is looked for beside the
// page and then at the top as b.js. "constructor" stays missing because only own keys count as
// files.
test.each<[Files, string[]]>([
  [{ 'site/index.html': script('js/app.js'), 'site/js/app.js': '' }, []],
  [{ 'site/index.html': script('js/app.js'), 'js/app.js': '' }, ['js/app.js']],
  [{ 'site/index.html': script('../lib.js'), 'lib.js': '' }, []],
  [{ 'index.html': script('../lib.js'), 'lib.js': '' }, []],
  [{ 'index.html': script('/./lib.js'), 'lib.js': '' }, []],
  [{ 'index.html': script('app.js?v=2') + script('img/logo.js'), 'app.js': '' }, ['img/logo.js']],
  [{ 'index.HTM': `<LINK rel="icon"\nHREF = 'a.css#x'><link href='b.css'>`, 'a.css': '' }, ['b.css']],
  [{ 'index.html': ['https://x.y/a.js', '//x.y/a.js', 'DATA:,1', '#top'].map(script).join('') }, []],
  [{ 'index.html': `<script data-src="a.js"></script><img src="b.png"><links href="c.css">` }, []],
  [{ 'index.html': script('constructor') }, ['constructor']],
  [{ 'index.html': '<link href="favicon.ico" rel="shortcut icon"><link href="a.css" rel="stylesheet">' }, ['a.css']],
  [{ 'templates/a.html': script('/static/a.js') + script('/b.js'), 'static/a.js': '' }, ['/b.js']],
  [{ 'a.html': `<script src="{{ url_for('static', filename='a.js') }}"></script>${script('<%= file %>')}` }, []],
])('files that a page misses: %j', (files, missing) => {
  const [path] = Object.keys(files)
  const issues = missing.map((ref) => ({ path, ref, kind: 'missing-ref' }))
  expect(verifyBuildInterfaces(files)).toEqual({ issues, checked: 1 })
})

test('files that are no pages are not looked at', () => {
  expect(verifyBuildInterfaces({ 'a.md': script('b.js') })).toEqual({ issues: [], checked: 0 })
  expect(verifyBuildInterfaces(null)).toEqual({ issues: [], checked: 0 })
})

test('a hostile page takes no time', () => {
  // Each of these leaves a tag or an attribute open, where a pattern could start over again and
  // again.
  const beginnings = ['<script ', '<link href', '<script src="', '<script src ', ' src']
  expectQuick((text) => verifyBuildInterfaces({ 'a.html': `<script ${text}` }), beginnings)
})
