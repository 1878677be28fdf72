/*
 * Turns the preformatted blocks of a rendered row into cards with a title, copying, folding and,
 * for JSON, a tree. Blocks are taken in page order: a diagram leaves the path early and is drawn
 * in a place of its own, while other blocks are noted as files and then wrapped. After the loop,
 * the noted files go to the archive if the message asks for one. Labels and titles come from the
 * class of the code element, names from the heading above or from the label itself.
 */
import { chatsSays } from '#chats/says'
import type { Message } from '#core/records'
import { soon } from '#core/soon'
import { tellCopied } from '#kit/announce'
import { copyText } from '#kit/clipboard'
import { icon } from '#kit/icons'
import { html, type Markup, paint } from '#kit/markup'
import type { CodeFile } from '#render/code-archive.soon'
import { highlightCode63 } from '#render/highlight'
import { jsonTree68 } from '#render/json-tree'
import { safely } from '#rules/text'

/**
 * Both modules are read through `now`, which may hold nothing yet; a diagram then keeps its
 * source, and that pass offers no archive.
 */
const diagrams = soon(() => import('#render/diagrams.soon'))
const archive = soon(() => import('#render/code-archive.soon'))

/**
 * Gives every preformatted text of a row its card, draws diagrams, and offers the code as one archive where the user has
 * asked for that. A second call changes nothing.
 */
export function enhanceCodeBlocks(root: HTMLElement, message: Message): void {
  // Blocks wrapped by an earlier call aren't noted again, so a repeated pass hands over no files
  // for them.
  const files: CodeFile[] = []
  // The list is fixed when the query runs, so replacing blocks inside the loop skips none.
  for (const block of root.querySelectorAll<HTMLElement>('pre')) {
    if (block.parentElement?.matches('.code-wrap')) continue
    const code = block.querySelector<HTMLElement>('code')
    // What a user has pasted is a letter as often as a program.
    const isPaste = block.matches('.paste-view')
    // "language-ts" becomes "ts". A block without a class or without a code element counts as
    // "code".
    const language = isPaste ? 'txt' : code?.className.replace('language-', '') || 'code'
    const text = (code ?? block).textContent
    if (language === 'mermaid' && text.trim()) {
      drawDiagram(block, text.trim())
      continue
    }
    // Has to come before the block moves into its card, where the heading is no longer among its
    // siblings.
    const name = nameInHeading(block)
    // Trees of folders are pictures of files.
    if (!/[├└│]/.test(text)) files.push({ name: name ?? (wholeName.test(language) ? language : null), language, text })
    // What was changed in a file is told in the language of the answer.
    const title = language === 'diff' ? chatsSays(message.content)('changesInFile') : codeLangLabel76(language)
    makeCard(block, code, { language, title, text })
  }
  if (message.wantsZip) archive.now?.addArchive(root, message, files)
}

/** Those whose names aren't written like other words, by what answers call them. */
const ownNames: Record<string, string> = {
  ...{ js: 'JavaScript', javascript: 'JavaScript', jsx: 'JSX', ts: 'TypeScript', typescript: 'TypeScript', tsx: 'TSX' },
  ...{ py: 'Python', rb: 'Ruby', rs: 'Rust', kt: 'Kotlin', md: 'Markdown', sh: 'Shell', zsh: 'Shell', yml: 'YAML' },
  ...{ cpp: 'C++', 'c++': 'C++', cs: 'C#', csharp: 'C#', 'c#': 'C#', objectivec: 'Objective-C', golang: 'Go' },
  ...{ powershell: 'PowerShell', ps1: 'PowerShell', graphql: 'GraphQL', latex: 'LaTeX', tex: 'TeX', vbnet: 'VB.NET' },
  ...{ txt: 'Text', plaintext: 'Text', dockerfile: 'Dockerfile', makefile: 'Makefile' },
}
/**
 * Written in capitals as a whole, so "json5" becomes "JSON5"; a word in neither list, such as
 * "swift", gets just its first letter raised.
 */
const abbreviations = /^(?:json[5lc]?|html|css|scss|sql|xml|svg|yaml|toml|ini|csv|php|http|wasm)$/

/**
 * An empty label falls back to "code", so there is a first letter to raise at the end. The own-key
 * test keeps "constructor" from finding an inherited function.
 */
export function codeLangLabel76(language?: string | null): string {
  const name =
    (language ?? '')
      .replace(/^language-/, '')
      .trim()
      .toLowerCase() || 'code'
  if (Object.hasOwn(ownNames, name)) return ownNames[name]!
  return abbreviations.test(name) ? name.toUpperCase() : name[0]!.toUpperCase() + name.slice(1)
}

export function codeTitle(title: string): Markup {
  return html`<span class="code-lang76"><span class="code-file-ic76">${icon('code')}</span>${title}</span>`
}

/**
 * The source is on the page before drawing starts, so something readable stands there while the
 * drawing is awaited or if it fails.
 */
function drawDiagram(block: HTMLElement, source: string): void {
  const place = document.createElement('div')
  place.className = 'mermaid68'
  paint(place, html`<pre><code class="language-mermaid">${source}</code></pre>`)
  block.replaceWith(place)
  diagrams.now?.renderMermaid68(place, source)
}

/**
 * The last condition keeps an ending from matching part of a longer one: in "a.json", "js" is
 * tried first, fails because "on" follows, and "json" is then found.
 */
const fileName = '[\\w./-]+\\.(?:py|js|tsx?|jsx|html|css|json|md|sh|txt|java|go|rs|php|rb|cpp|c|sql)(?!\\w)'
const nameIn = new RegExp(fileName, 'i')
const wholeName = new RegExp(`^${fileName}$`, 'i')

/** Models put a file's name into the heading above its code. */
function nameInHeading(block: HTMLElement): string | null {
  // Walks back over paragraphs and lists to the nearest heading or card. A card ends the search
  // without a name, so a second block under one heading doesn't take the first one's name.
  let before = block.previousElementSibling
  while (before && !before.matches('.code-wrap, h1, h2, h3, h4')) before = before.previousElementSibling
  return (before?.matches('h1, h2, h3, h4') && nameIn.exec(before.textContent)?.[0]) || null
}

const saysForMs = 1200

interface Card {
  language: string
  title: string
  text: string
}

function makeCard(block: HTMLElement, code: HTMLElement | null, { language, title, text }: Card): void {
  const card = document.createElement('div')
  card.className = 'code-wrap'
  // Decided before painting, since both the tree's button and its box are left out when there is
  // none.
  const tree = language === 'json' && code ? treeOf(text) : null
  paint(
    card,
    html`<div class="code-bar">${codeTitle(title)}<span class="code-btns"><button type="button" class="icon-button" data-cc aria-label="Copy code" title="Copy code">${icon('copy')}</button>${
      tree &&
      html`<button type="button" class="icon-button" data-json-tree title="JSON tree view" aria-label="Toggle JSON tree view" aria-pressed="false">{}</button>`
    }</span></div><button type="button" class="code-card-fold76 collapse icon-button" aria-label="Collapse code" aria-expanded="true">⌄</button>${
      tree && html`<div class="json-tree68" hidden>${tree}</div>`
    }`,
  )
  // The card must take the block's place first and only then take the block in. The other way
  // round, the card would have to be put inside itself, which the DOM refuses.
  block.replaceWith(card)
  card.firstElementChild!.after(block)
  highlightCode63(code, language)

  // One listener serves all buttons of the card, and the search upwards catches a press on an
  // icon. Copying uses the text read before colouring.
  card.addEventListener('click', ({ target }) => {
    const button = (target as Element).closest('button')
    if (!button) return
    if (button.matches('[data-cc]')) void copyWithMark(button, text)
    if (button.matches('[data-json-tree]')) turnTree(card, block, button)
    if (button.matches('.code-card-fold76')) fold(card, button)
  })
}

function treeOf(text: string): Markup | null {
  // Broken JSON and a bare null both end as null and get no tree, while 0, false or an empty text
  // still do.
  const value = safely<unknown>(() => JSON.parse(text), null)
  return value === null ? null : jsonTree68(value, 0)
}

/** The button says for a moment whether the text is on the clipboard. */
export async function copyWithMark(button: HTMLElement, text: string): Promise<void> {
  // The timer starts with the press, before the copying is awaited.
  const back = setTimeout(() => {
    paint(button, icon('copy'))
    button.classList.remove('copied')
  }, saysForMs)
  const isCopied = await copyText(text)
  // If the row was replaced meanwhile, there is no button left to mark, so the timer goes and
  // nothing is announced.
  if (!button.isConnected) return clearTimeout(back)
  button.textContent = isCopied ? '✓' : '✕'
  tellCopied(isCopied)
  button.classList.toggle('copied', isCopied)
}

function turnTree(card: HTMLElement, block: HTMLElement, button: HTMLElement): void {
  // Present whenever this runs, because the button that leads here is only made together with the
  // tree.
  const tree = card.querySelector<HTMLElement>('.json-tree68')!
  block.hidden = !block.hidden
  // Derived from the block rather than switched by itself, so exactly one of the two is visible.
  tree.hidden = !block.hidden
  button.classList.toggle('active68', block.hidden)
  button.ariaPressed = String(block.hidden)
}

function fold(card: HTMLElement, button: HTMLElement): void {
  // `toggle` returns the new state, from which the label and its opposite, the expanded mark, both
  // follow.
  const isFolded = card.classList.toggle('code-collapsed76')
  button.ariaLabel = isFolded ? 'Expand code' : 'Collapse code'
  button.ariaExpanded = String(!isFolded)
}
