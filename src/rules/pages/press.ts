import type { HeldSending } from '#rules/wire/live-view-routes'

/** What the assistant has done in the page last, and all that it has typed for this task. */
export interface Press {
  /** "open" is an address that was gone to, "file" and "code" what the user lets the page have. */
  kind: 'press' | 'open' | 'file' | 'code'
  /** Empty as long as nothing was pressed. */
  label: string
  /** Since then it has only written something. */
  isTyping?: boolean
  /** It has only read on in the page. */
  isScrolled?: true
  /** What was typed, or read on to, after it. The page may say more by then. */
  since?: Press & { at: number }
  /** An entry of a list, which stands among what was filled in. */
  isListed?: true
  /** It was a key, and no control had the keys. */
  isOnNothing?: boolean
  /** The control is made to show something: it belongs to a menu, or opens a part of the page. */
  isGuide?: boolean
  /** It is no link itself, though one in the menu may have the same name. */
  isNoLink?: true
  /** The row or card around the control, as it reads. */
  around: string
  /** The same of the press before: "Yes" alone doesn't say what is to go. */
  before?: string
  /** What was pressed to get to this control, as far as its label says something. */
  after?: string
  /** The last of these that was neither a day, an hour or a seat, nor a mere step. */
  thing?: string
  /** What stands near it, and is no text of the page. */
  painted?: string
  /** All that stood there, as somebody saw it, right before it was to be made: whoever reads what it does is shown that. */
  shown?: string | undefined
  /** Where its control lies in its page, for whoever reads that again. */
  place?: { name: string; box: readonly [x: number, y: number, width: number, height: number] }
  /** It lies on a picture or a drawing, or is one. */
  isPictured?: true
  /** It stood out of sight, and the page was read on as far as that. */
  isFurtherOn?: true
  /** Somebody reads what stands there, and nothing comes of the press before they have. It stays so once they have read it. */
  hasReader?: true
  /** The user only wants to know something, so nothing is to come of it. */
  isForAnswer?: true
  /** The thing that was pressed on the way there, such as one of a list. */
  about?: string
  /** The row that has opened this form, where others have a button of the same name. */
  ofRow?: string
  /** Its control has only come with the press before, as that of a window. */
  isOpened?: true
  /** The day, the hour or the seat that was pressed on the way there. */
  chosen?: readonly string[]
  /** Of several things the one that was chosen in this page, below its heading: “Insurance”, “None”. */
  picked?: readonly (readonly [heading: string, label: string])[]
  /** The prices on the page before, where one has only gone on since. */
  costBefore?: readonly string[] | undefined
  /** What was set in the steps before, and stands nowhere any more: “When: each month”. */
  setBefore?: readonly string[]
  filled: readonly (readonly [field: string, text: string])[]
  /** What the user has ordered, by whatever name: it only tells one order from the next. */
  order?: string
  /** With the links that stand there. */
  page: {
    url: string
    title?: string
    text: string
    /** What somebody reads there beside that: a style has written it, or it is drawn. */
    painted?: string
    /** The site asks something in a window of the browser, and of the page nothing can be seen. */
    isQuestion?: true
    /** Those that have come with the latest press first. */
    headings?: readonly string[]
    elements?: readonly {
      text: string
      ariaLabel?: string
      href?: string
      type?: string
      role?: string
      value?: string
      form?: string
    }[]
  }
  /** That of the control, as its page names it. */
  form?: string | undefined
}

/** It comes of a press that was made. Else nothing was pressed yet, or the page sends it by itself. */
export const isPressed = ({
  isAhead,
  isByPage,
  isSince,
}: Pick<HeldSending, 'isAhead' | 'isByPage' | 'isSince'>): boolean => !isAhead && !isByPage && !isSince
