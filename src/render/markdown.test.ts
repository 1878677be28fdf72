/*
 * Follows texts through fmt and fmtBig to the markup that a page would get, mostly as pairs of
 * what is written and what should come out. Most cases go through one helper, which parses the
 * markup and takes away wrappers and attributes that would clutter the comparison. They count on
 * the renderer having come already, since fmt gives the bare text in a div until then. Later cases
 * turn to the options that say which links, pictures and sources are known.
 */
import katex from 'katex'
import { expect, test } from 'vitest'
import { asDocument } from '#files/as-document'
import { libraries } from '#files/libraries'
import { fmt, fmtBig } from '#render/markdown'

// With this set, typeset calls the typesetter at once. Without it a formula would be a span with
// data-formula, and the helper below would find no annotation to read.
libraries.maths = katex

/** The text as it is read, its formulas as they were written, its tags as they came out. */
function shown(text: string, options?: Parameters<typeof fmt>[1]): string {
  // Parsing and writing out again settles the spelling: "<BR />" becomes "<br>", and a no-break
  // space reads "&nbsp;".
  const page = new DOMParser().parseFromString(fmt(text, options).text, 'text/html')
  // The list is a fixed one, so replacing a formula during the loop skips none.
  for (const formula of page.querySelectorAll('.katex')) {
    // A display formula is replaced together with its wrapper and gets double brackets, one within
    // a line gets single ones. So a case also tells which kind came out.
    const display = formula.closest('.katex-display')
    const written = formula.querySelector('annotation')!.textContent
    ;(display ?? formula).replaceWith(display ? `⟪${written}⟫` : `⟨${written}⟩`)
  }
  // Line breaks between tags go before the table wrapper does, because its closing div is
  // recognised only right behind "</table>".
  return page.body.innerHTML
    .replace(/ target="_blank" rel="noopener noreferrer"| dir="(?:auto|ltr)"/g, '')
    .replace(/>\n+</g, '><')
    .replace(/<div class="tbl-scroll">|(?<=<\/table>)<\/div>|<\/?t(?:head|body)>/g, '')
    .trim()
}

test.each([
  ['', ''],
  // New lines
  ['a<br>b<BR />c', '<p>a<br>b<br>c</p>'],
  ['`a<br>b`', '<p><code>a&lt;br&gt;b</code></p>'],
  ['| a |\n|---|\n| 1<br>2 |', '<table><tr><th>a</th></tr><tr><td>1<br>2</td></tr></table>'],
  // Tables
  ['| a | b |\n|---|\n| 1 | 2 |', '<table><tr><th>a</th><th>b</th></tr><tr><td>1</td><td>2</td></tr></table>'],
  ['| a |\n|---|---|\n| 1 | |', '<table><tr><th>a</th></tr><tr><td>1</td></tr></table>'],
  ['| a |\n|---|\n| 1 | 2 |', '<table><tr><th>a</th><th></th></tr><tr><td>1</td><td>2</td></tr></table>'],
  ['| a | b |\n| 1 | 2 |', '<p>a b<br>1 2</p>'],
  ['ls | grep a\ncat b | wc -l\na || b', '<p>ls | grep a<br>cat b | wc -l<br>a || b</p>'],
  ['either | or', '<p>either | or</p>'],
  ['`a|b` | x\n`c` | y', '<p><code>a|b</code> | x<br><code>c</code> | y</p>'],
  [
    '| a |\n|---|\n| `x|y` |\n| $|x|$ |',
    '<table><tr><th>a</th></tr><tr><td><code>x|y</code></td></tr><tr><td>|x|</td></tr></table>',
  ],
  // On a phone, the sign would stand alone in the next line.
  [
    '| about 12.50 € | `3 km` |\n|---|---|\n| **CHF 80** | in 2 hours |',
    '<table><tr><th>about <span class="amount">12.50 €</span></th><th><code>3 km</code></th></tr><tr><td><strong><span class="amount">CHF 80</span></strong></td><td>in 2 hours</td></tr></table>',
  ],
  [
    '| Januar 2025 |\n|---|\n| room 2012b |',
    '<table><tr><th><span class="amount">Januar 2025</span></th></tr><tr><td>room 2012b</td></tr></table>',
  ],
  ['> | a |\n> |---|\n> | 1 |', '<blockquote><table><tr><th>a</th></tr><tr><td>1</td></tr></table></blockquote>'],
  // In French, the mark would stand alone in the next line.
  ['« Oui » **ou** ? `a ? b`', '<p>«&nbsp;Oui&nbsp;» <strong>ou</strong>&nbsp;? <code>a ? b</code></p>'],
  ['Voici : find . ! -name a ; ls', '<p>Voici&nbsp;: find . ! -name a ; ls</p>'],
  // Who says it
  ['[Ann]: Coming?\n\n[Ben]: Yes.', '<p>[Ann]: Coming?</p><p>[Ben]: Yes.</p>'],
  ['It rains.\n\n[1]: https://a.example', '<p>It rains.</p>'],
  // Comma lines
  [
    'name,score\nAnn,12\nSo.',
    '<table><tr><th>name</th><th>score</th></tr><tr><td>Ann</td><td>12</td></tr></table><p>So.</p>',
  ],
  [
    '"a, b",c\n"say ""hi""",-1.5',
    '<table><tr><th>a, b</th><th>c</th></tr><tr><td>say "hi"</td><td>-1.5</td></tr></table>',
  ],
  ['Rent: 12,000\nFood: 3,400\nTravel: 1,250', '<p>Rent: 12,000<br>Food: 3,400<br>Travel: 1,250</p>'],
  ['Population: 1,000,000\nArea: 2,000,000', '<p>Population: 1,000,000<br>Area: 2,000,000</p>'],
  ['Rent 1,200, due Monday\nFood 3,50, due Friday', '<p>Rent 1,200, due Monday<br>Food 3,50, due Friday</p>'],
  ['On 5 May, 2024\nOn 6 June, 2025', '<p>On 5 May, 2024<br>On 6 June, 2025</p>'],
  [
    'name, pay\nAnn, 1,200\nBob, 900',
    '<table><tr><th>name</th><th>pay</th></tr><tr><td>Ann</td><td>1,200</td></tr><tr><td>Bob</td><td>900</td></tr></table>',
  ],
  [
    'name,height,weight\nAnn,170,120',
    '<table><tr><th>name</th><th>height</th><th>weight</th></tr><tr><td>Ann</td><td>170</td><td>120</td></tr></table>',
  ],
  ['Flour, 500 g\nSugar, 200 g\nEggs, 3', '<p>Flour, 500 g<br>Sugar, 200 g<br>Eggs, 3</p>'],
  ['red, green\nblue, pink\nred, blue', '<p>red, green<br>blue, pink<br>red, blue</p>'],
  ['1. a,1\n2. b,2', '<ol><li>a,1</li><li>b,2</li></ol>'],
  ['1989.', '<p>1989.</p>'],
  ['27.\n\nThat is 3 × 9.', '<p>27.</p><p>That is 3 × 9.</p>'],
  ['1.\n2. Milk', '<ol><li></li><li>Milk</li></ol>'],
  [`a,1\n${'b'.repeat(81)},2`, `<p>a,1<br>${'b'.repeat(81)},2</p>`],
  // Bold
  ['**all of it**', '<p>all of it</p>'],
  ['**1234567**890', '<p><strong>1234567</strong>890</p>'],
  ['**the longest one** and **short**', '<p>the longest one and <strong>short</strong></p>'],
  [
    '**重要：**请注意，他说**“好”**。还有很多别的话',
    '<p><strong>重要：</strong>请注意，他说<strong>“好”</strong>。还有很多别的话</p>',
  ],
  ['f(**kwargs), g(**opts)', '<p>f(**kwargs), g(**opts)</p>'],
  // Other marks
  ['++new++ in C++ and Notepad++, `++x++`', '<p><u>new</u> in C++ and Notepad++, <code>++x++</code></p>'],
  ['++i is not i++, ++n or m++', '<p>++i is not i++, ++n or m++</p>'],
  ['~5 to ~10, ~~not~~', '<p>~5 to ~10, <del>not</del></p>'],
  // Links
  ['[x](tel:1) [y](ftp://a/b) [**z**](javascript:1)', '<p>x y z</p>'],
  [
    '[x](/help) [y](#top) [z](mailto:a@b.c)',
    '<p><a href="/help">x</a> <a href="#top">y</a> <a href="mailto:a@b.c">z</a></p>',
  ],
  [
    '[Models](vexora://custom-model) [Models](vexora://models/x) [Page](vexora://browser?url=https://a.example)',
    '<p><a data-vexora-connect74="" href="vexora://custom-model">Models</a> Models Page</p>',
  ],
  [
    '[Connect](vexora://connect?service=gmail) [Connect](vexora://connect?service=gmail&x=1)',
    '<p><a data-vexora-connect74="" href="vexora://connect?service=gmail">Connect</a> Connect</p>',
  ],
  ['见https://a.org/b，然后', '<p>见<a href="https://a.org/b">https://a.org/b</a>，然后</p>'],
  // Callouts
  [
    '> [!WARNING] Mind the gap',
    '<blockquote class="callout68 callout-warning"><p><span class="callout-label68">Warning</span> Mind the gap</p></blockquote>',
  ],
  ['> [!warning] Mind', '<blockquote><p>[!warning] Mind</p></blockquote>'],
  // Formulas
  ['$5 and $x^2$', '<p>$5 and ⟨x^2⟩</p>'],
  ['\\(a+b\\) $$\\frac{a}{b}$$ \\[E=mc^2\\]', '<p>⟨a+b⟩ ⟪\\frac{a}{b}⟫ ⟪E=mc^2⟫</p>'],
  ['`$x^2$`\n```\n$x^2$\n```', '<p><code>$x^2$</code></p><pre><code>$x^2$\n</code></pre>'],
  ['[a](https://a.org/$x_1$b$)', '<p><a href="https://a.org/$x_1$b$">a</a></p>'],
])('%j', (text, markup) => {
  // The title shows the written text as JSON, so line breaks in it stay readable.
  expect(shown(text)).toBe(markup)
})

// The notes are written in the order b, 2, 1 and listed as 1, 2, b. Only 2 is referred to, yet all
// three are listed. "[^3]" has no note and stays as it was written, and so does "[^2]" within
// code.
test('footnotes are listed at the end, numbers first, whether or not something refers to them', () => {
  const text = 'As told.[^2] [^3] `[^2]`\n\n[^b]: beta\n[^2]: see [two](https://a.org)\n[^1]: one'
  expect(shown(text)).toBe(
    [
      '<p>As told.<sup class="fn68"><a href="#fn68-2" id="fnref68-2">2</a></sup> [^3] <code>[^2]</code></p>',
      '<div class="footnotes68"><div class="footnote68" id="fn68-1"><a href="#fnref68-1">1</a>. one</div>',
      '<div class="footnote68" id="fn68-2"><a href="#fnref68-2">2</a>. see <a href="https://a.org">two</a></div>',
      '<div class="footnote68" id="fn68-b"><a href="#fnref68-b">b</a>. beta</div></div>',
    ].join(''),
  )
})

test('only pictures that reach nobody new load by themselves', () => {
  // Merely loading the second address would hand its query to the other host, which is why a
  // picture has to wait.
  const [known, strange] = ['https://a.org/cat.png', 'https://evil.example/?words=secret']
  const text = `![cat](${known}) ![dog](${strange})`
  // A waiting picture has no img element: its address sits on the button, so nothing is fetched by
  // showing the text.
  const waits = (name: string, address: string, host: string) =>
    `<span class="picture-waits">${name} <button type="button" data-picture="${address}">Show picture from ${host}</button></span>`
  expect(shown(text)).toBe(`<p>${waits('cat', known, 'a.org')} ${waits('dog', strange, 'evil.example')}</p>`)
  // Even a known picture carries its address in data-from and has no src in this markup.
  const cat = `<img data-from="${known}" alt="cat" loading="lazy">`
  expect(shown(text, { pictures: [{ url: known }] })).toBe(`<p>${cat} ${waits('dog', strange, 'evil.example')}</p>`)
  // A path on the site itself needs no list of pictures and gets its src at once.
  expect(shown('![](/icon.png)')).toBe('<p><img src="/icon.png" alt="" loading="lazy"></p>')
})

test.each([
  ['Dear [your name]\n[Thanks]', '<p>Dear [your name]</p><p>[Thanks]</p>'],
  [
    '[Slide 1]\nBees\nA hive\n[Notes]\nShow the jar.\nPass it round.\n\n[Slide 2]\nThanks',
    '<h2>Bees</h2><p>A hive</p><blockquote><p>Show the jar.</p><p>Pass it round.</p></blockquote><h2>Thanks</h2>',
  ],
  ['It says \\frac{a}{b}', '<p>It says \\frac{a}{b}</p>'],
  ['A$AP sings, Ke$ha too', '<p>A$AP sings, Ke$ha too</p>'],
  ['# 1 of lake.example/a_b_c#d', '<p># 1 of lake.example/a_b_c#d</p>'],
  ['See https://lake.example/a_b_c#d', '<p>See https://lake.example/a_b_c#d</p>'],
  ['Ann Lee\u2028\tHarbour Road 3\n\tUlm', '<p>Ann Lee<br>Harbour Road 3</p><p>Ulm</p>'],
])('"%s" stands in a document as it is, without formulas and strokes', (written, expected) => {
  // Both halves are tested as one: asDocument writes the text that fmt then has to read back
  // unchanged in meaning.
  const { text } = asDocument('talk.pptx', written)
  expect(shown(text, { outsideText: true })).toBe(expected)
})

// The label of a link stays, with the address behind it in brackets. Of a picture only the address
// is left, and none of the three can be pressed.
test('links and pictures in a text by strangers are plain addresses', () => {
  const text = '[Your bank](https://evil.example/a) ![x](https://evil.example/b) https://evil.example/c'
  expect(shown(text, { outsideText: true })).toBe(
    '<p>Your bank (https://evil.example/a) https://evil.example/b https://evil.example/c</p>',
  )
})

// The same address given twice makes one card, with the title that came first. The third source
// isn't in the text and gets none. The last one is named, so it has a card, but no href.
test('each source that the answer names gets one card', () => {
  const sources = [
    { url: 'https://www.a.org/x', title: 'Lakes', date: '2 May' },
    { url: 'https://www.a.org/x', title: 'Again' },
    { url: 'https://b.org', title: 'Not named' },
    { url: 'javascript:alert(1)', title: '' },
  ]
  const cards = new DOMParser()
    .parseFromString(fmt('See https://www.a.org/x, not javascript:alert(1)', { sources }).text, 'text/html')
    .querySelectorAll('.link-card68')
  // The text of a card runs together: "A", "Lakes" and "a.org · 2 May". Without a title, the
  // address stands in its place.
  expect(Array.from(cards, (card) => [card.textContent, card.getAttribute('href')])).toEqual([
    ['ALakesa.org · 2 May', 'https://www.a.org/x'],
    ['?javascript:alert(1)', null],
  ])
})

// Sixty quotes within each other make parseMarkdown throw, so render goes on in its catch. The
// formula is typeset all the same: it was taken out before the try, and finish restores it on both
// ways.
test('what the parser gives up on is shown by the small renderer', () => {
  const text = `${'> '.repeat(60)}**a** \`b\`\n- *one*\n2) https://a.org\n\`\`\`js\n- x < y\n\`\`\`\n$x^2$`
  const page = new DOMParser().parseFromString(fmt(text).text, 'text/html')
  page.querySelector('.katex')!.replaceWith('⟨formula⟩')
  // The small renderer leaves the signs of the quotes as text, and they are dropped here to keep
  // the comparison short. Line breaks and link attributes are compared too, as this case doesn't
  // use the helper.
  expect(page.body.innerHTML.replaceAll('&gt; ', '')).toBe(
    [
      '<div class="plain-markup"><strong>a</strong> <code>b</code>',
      '<ul><li><em>one</em></li>',
      '</ul><ol><li><a href="https://a.org" target="_blank" rel="noopener noreferrer">https://a.org</a></li>',
      '</ol><pre><code class="language-js">- x &lt; y</code></pre>',
      '⟨formula⟩</div>',
    ].join('\n'),
  )
})

// Only replies of the assistant go through redactReply, and only a text of the user can be too
// long to format.
test('a reply is shown without secrets, and a huge paste of the user as it is', () => {
  expect(fmtBig({ role: 'assistant', content: 'password = hunter2' }).text).toBe('<p>password=***</p>')
  // Seven characters, 2000 times, are 14,000 and so above the 12,000 of longestFormatted. The same
  // text from the assistant is still formatted.
  const paste = '**<b>**'.repeat(2000)
  expect(fmtBig({ role: 'user', content: paste }).text).toMatch(/^<pre class="paste-view">\*\*&lt;b&gt;/)
  expect(fmtBig({ role: 'assistant', content: paste }).text).toMatch(/^<p>/)
})

// Three degrees: an address in neither list is added whole, with its query; one from quotedLinks
// gets only its host added; a known one gets nothing. A bare address is in view already.
test('a link that a model may have made up for a stranger has its address in view', () => {
  const options = { knownLinks: ['https://post.example/'] }
  expect(shown('[Track it](https://evil.example/?d=K7)', options)).toBe(
    '<p><a href="https://evil.example/?d=K7">Track it</a> (https://evil.example/?d=K7)</p>',
  )
  expect(shown('[Post](https://post.example/), https://a.example/b', options)).toBe(
    '<p><a href="https://post.example/">Post</a>, <a href="https://a.example/b">https://a.example/b</a></p>',
  )
  // One that stood in a mail.
  expect(
    shown('[Your bank](https://evil.example/a?b=c)', { ...options, quotedLinks: ['https://evil.example/a?b=c'] }),
  ).toBe('<p><a href="https://evil.example/a?b=c">Your bank</a> (evil.example)</p>')
})

// The address is in quotedLinks, so " (post.example)" would be added, were the site not named in
// the link already.
test.each([
  'https://post.example/track?code=K7',
  '[post.example/track?code=K7](https://post.example/track?code=K7)',
  '[Track it at post.example](https://post.example/track?code=K7)',
])('a link that names its site itself has that in view once: %s', (written) => {
  const quotedLinks = ['https://post.example/track?code=K7']
  // The link has to be the last thing in the paragraph, so any addition fails the case.
  expect(shown(written, { knownLinks: [], quotedLinks })).toMatch(/<\/a><\/p>$/)
})

// What is added is where a browser would go. It reads "//" and "/\" at the start as another host
// under the scheme of the page, here http. "https:" needs no slashes to name a host. Before "@"
// stands a user name, so the host is what follows. The first letter of the last address is
// Cyrillic, which only the "xn--" form makes visible.
test.each([
  ['//evil.example/?d=K7', 'http://evil.example/?d=K7'],
  ['/\\evil.example/?d=K7', 'http://evil.example/?d=K7'],
  ['https:evil.example/?d=K7', 'https://evil.example/?d=K7'],
  ['https://post.example@evil.example/', 'https://evil.example/'],
  ['mailto:eve@evil.example?body=K7', 'eve@evil.example?body=K7'],
  ['https://\u0430pple.example/', 'https://xn--pple-43d.example/'],
])('so has %s, which looks like a place of this site or of another one', (written, leadsTo) => {
  // Of the signs in these addresses, only the dot and the question mark mean something else in a
  // pattern.
  expect(shown(`[Track it](${written})`, { knownLinks: [] })).toMatch(
    new RegExp(`>Track it</a> \\(${leadsTo.replace(/[.?]/g, '\\$&')}\\)</p>$`),
  )
})

test.each([
  ['[lakebank.example](https://evil.example/in)', ' (evil.example)'],
  ['[Sign in at www.lakebank.example](https://lakebank.example.evil.example/)', ' (lakebank.example.evil.example)'],
  ['[help@lakebank.example](mailto:eve@evil.example)', ' (eve@evil.example)'],
  ['[www.lake.example](https://lake.example/ice), [the ice](https://lake.example/ice)', ''],
  ['[Lake.example: the ice](https://news.lake.example/ice) [Node.js](https://nodes.example) ann@lake.example', ''],
])('whatever a chat has read, a link that is called like another place says where it leads: %s', (written, added) => {
  const text = new DOMParser().parseFromString(fmt(written, { knownLinks: undefined }).text, 'text/html').body
    .textContent
  // Each link is cut down to its words, and the addition is expected at the very end. That fits
  // because the rows with an addition hold a single link and nothing after it.
  expect(text.trim()).toBe(written.replace(/\[([^\]]+)\]\([^)]+\)/g, '$1') + added)
})

// Browsers drop a tab within an address, so "/", tab, "/" would become "//" and name a host.
// "/.//" shortens to a path that starts with "//", which would do the same if it were written out
// and read again.
test.each(['/&#9;/evil.example', '/.//evil.example', '/&Tab;/evil.example'])('%s leads to no other site', (written) => {
  const page = new DOMParser().parseFromString(fmt(`[x](<${written}>)`).text, 'text/html')
  // A link without an address passes as well, as it leads nowhere.
  const address = page.querySelector('a')?.getAttribute('href') ?? '/'
  expect(new URL(address, location.href).origin).toBe(location.origin)
})
