import DOMPurify from 'dompurify'

const elements = [
  ...['h1', 'h2', 'h3', 'h4', 'h5', 'h6', 'p', 'br', 'hr', 'blockquote', 'ul', 'ol', 'li', 'pre', 'div'],
  ...['table', 'thead', 'tbody', 'tr', 'th', 'td', 'input', 'button', 'img'],
  ...['a', 'strong', 'em', 'del', 'u', 'code', 'sup', 'span'],
]
const attributes = [
  ...['target', 'rel', 'title', 'id', 'class', 'dir', 'align', 'start', 'type', 'alt', 'loading', 'aria-label'],
  ...['data-vexora-connect74', 'data-picture', 'data-from'],
]
const addresses = ['href', 'src']
const marks = ['checked', 'disabled']

const purifier = DOMPurify(window)
purifier.setConfig({
  ALLOWED_TAGS: elements,
  ALLOWED_ATTR: [...attributes, ...addresses, ...marks],
  ALLOW_DATA_ATTR: false,
  ALLOW_ARIA_ATTR: false,
  ALLOWED_URI_REGEXP:
    /^(?:(?:https?|mailto|blob):|vexora:\/\/(?:[a-z-]+|connect\?service=[a-z\d-]+)$|[^a-z]|[a-z+.-]+(?:[^a-z+.:-]|$))/i,
})

/** Tags as the Markdown renderer writes them: nothing that a browser could read in two ways. */
const plainTag = new RegExp(
  [
    `</(?:${elements.join('|')})>`,
    `<(?:${elements.join('|')})(?: (?:${[
      `(?:${attributes.join('|')})="[^"<>]*"`,
      `(?:${addresses.join('|')})="(?:https?:|mailto:|blob:|data:image/|vexora://(?:[a-z-]+(?=")|connect\\?)|[#/])[^"<>]*"`,
      `(?:${marks.join('|')})(?:="")?`,
    ].join('|')}))*>`,
  ].join('|'),
  'g',
)

/**
 * The second net under the Markdown renderer, which lets no markup of a text through: should one of its rules be got
 * round, nothing that runs or loads comes out of here. Plain tags pass at once, since the purifier needs more time than
 * all the rest, and a chat is opened with many messages.
 */
export function sanitiseMarkup(markup: string): string {
  return markup.replace(plainTag, '').includes('<') ? purifier.sanitize(markup) : markup
}
