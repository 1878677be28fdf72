import DOMPurify from 'dompurify'

const purifier = DOMPurify(window)

purifier.setConfig({
  ALLOWED_TAGS: [
    ...['h1', 'h2', 'h3', 'h4', 'h5', 'h6', 'p', 'br', 'hr', 'blockquote', 'ul', 'ol', 'li', 'pre', 'div'],
    ...['table', 'thead', 'tbody', 'tr', 'th', 'td', 'input', 'button', 'img'],
    ...['a', 'strong', 'em', 'del', 'u', 'code', 'sup', 'span'],
  ],
  ALLOWED_ATTR: [
    ...[
      'href',
      'target',
      'rel',
      'title',
      'id',
      'class',
      'dir',
      'align',
      'start',
      'type',
      'checked',
      'disabled',
      'aria-label',
    ],
    ...['src', 'alt', 'loading', 'decoding', 'referrerpolicy', 'data-vexora-connect74', 'data-picture'],
  ],
  ALLOW_DATA_ATTR: false,
  ALLOW_ARIA_ATTR: false,
  ALLOWED_URI_REGEXP:
    /^(?:(?:https?|mailto|blob):|vexora:\/\/connect\?service=[a-z\d-]+$|[^a-z]|[a-z+.-]+(?:[^a-z+.:-]|$))/i,
})

/**
 * The second net under the Markdown renderer, which lets no markup of a text through: should one of its rules be got
 * round, nothing that runs or loads comes out of here.
 */
export function sanitiseMarkup(markup: string): string {
  return purifier.sanitize(markup)
}
