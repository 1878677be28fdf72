/*
 * Draws the podcast part of the settings and carries out what is pressed there. `draw` builds the
 * markup anew from the catalogue in the state, and the names given in it as `press` or `submit`
 * are the keys of `presses`. The handlers leave the work to the podcast modules and tell the
 * outcome in a notice. `open` is the one piece of state kept here: it says which episode is
 * unfolded and where its sound is. Since sounds are found asynchronously, `findSound` checks
 * `open` again before it writes to it.
 */
import { inQuotes } from '#rules/text'
import './podcast.late.css'
import type { PodcastSeries } from '#core/records'
import { repaint } from '#core/shows'
import { state } from '#core/state'
import { copyText } from '#kit/clipboard'
import { confirmDlg132 } from '#kit/dialogs'
import { html, type Markup } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { actionRow, choiceRow, type Options, settingGroup } from '#kit/setting-rows'
import { offerUndo } from '#kit/undo'
import { emptyLine, line, lineForm, nameForm, recordButton, selectField, takeLine, takeName } from '#memory/record-list'
import { isAble } from '#models/abilities'
import { RELAY65 } from '#relay/deployment'
import { schedulerMirrorAdd20 } from '#schedule/reminders'
import { type Episode, hasSound, MAX_SCRIPT_CHARS117 } from '#voice/podcast/catalogue'
import { deleteEpisode } from '#voice/podcast/delete-episode'
import { subscriptionCode117 } from '#voice/podcast/feed'
import { podcastMoveFeed117, podcastPublishEpisode117, podcastUnpublishEpisode117 } from '#voice/podcast/put-into-feed'
import { episodeAddress } from '#voice/podcast/sounds'
import { podcastFindEpisode117, podcastRenderEpisode117, rendering } from '#voice/podcast/speak-episode'
import {
  podcastCoverEpisode117,
  podcastCreateEpisodeArgs117,
  podcastCreateSeriesArgs117,
  podcastSelected117,
  removeSeries,
  selectSeries,
} from '#voice/podcast/write-episode'
import { VOICE_LIBRARY76 } from '#voice/voices'

/** The episode that is shown whole, and where its sound is for the player. */
let open = { id: '', address: '' }

/**
 * The choice of series appears only from the second one on. Without a selected series there is a
 * hint in the place of its parts.
 */
export function draw(): Markup {
  const { series } = state.podcastCatalog117
  const selected = podcastSelected117()
  const options: Options = series.map(({ series_id, title }) => [series_id, title])
  return html`
    <p class="setting-note">One of the voices speaks what you write. You can also say it in a chat: “Make a podcast of this.”</p>
    ${series.length > 1 && settingGroup('', [choiceRow({ title: 'Series', name: 'series', chosen: selected?.series_id ?? '', options })])}
    ${nameForm({ submit: 'makeSeries', id: '', field: 'podcastNewSeries117', label: 'New series title', button: 'Make series' })}
    ${selected ? drawSeries(selected) : emptyLine('No series yet — make one above, then write your first episode.')}`
}

/**
 * "Delete series" is offered only while the series is empty, and a new address only once some
 * episode is published. The keys of the sections carry the id, so the forms of two series are not
 * taken for one another.
 */
function drawSeries(series: PodcastSeries): Markup {
  const { series_id: id, title, episodes } = series
  const { feedUrl, html: embed } = subscriptionCode117(series, RELAY65)
  // `new URL` throws on an address without a host, as when the relay's address is empty, so
  // `canParse` goes first; the empty string then matches nothing. The hostname of an IPv6 address
  // keeps its brackets, hence `[::1]`.
  const isLocal = /^(?:localhost|127\.|\[::1\])/.test(URL.canParse(feedUrl) ? new URL(feedUrl).hostname : '')
  const hosts: Options = VOICE_LIBRARY76.map((voice) => [voice.id, voice.name])
  return html`
    <div class="record-part">
      ${settingGroup(title, episodes.map(episodeRow)) ?? emptyLine('No episodes yet — write one below.')}
      ${episodes.length === 0 && html`<div class="setting-buttons">${recordButton('Delete series', 'deleteSeries', id)}</div>`}
    </div>
    <section class="setting-group" data-key="feed ${id}">
      <h2>Feed</h2>
      <div class="rows">
        ${actionRow({ title: 'Subscribe link', about: feedUrl, press: 'copy', id: feedUrl, value: 'Copy' })}
        ${actionRow({ title: 'Embed code', about: 'A link for your own web page', press: 'copy', id: embed, value: 'Copy' })}
      </div>
      <p class="setting-note">Podcast players take the link, and get each episode that you publish.${isLocal && ' This one works on this computer alone: open Vexora under an address that your phone reaches, and it is that one.'}</p>
      ${episodes.some(({ status }) => status === 'published') && lineForm({ submit: 'moveFeed', id, label: 'Title at a new address', button: 'Give it a new address', value: title, field: 'podcastTitle', showsLabel: true })}
    </section>
    <section class="setting-group" data-key="new ${id}">
      <h2>New episode</h2>
      <form class="podcast-form" data-submit="writeEpisode">
        <input class="input" name="title" placeholder="Episode title" aria-label="Episode title" maxlength="120" autocomplete="off" dir="auto" />
        <input class="input" name="topic" placeholder="Topic — checked against past episodes" aria-label="Topic" maxlength="400" autocomplete="off" dir="auto" />
        <textarea class="input" name="script" rows="5" placeholder="What should this episode say?" aria-label="What this episode says" maxlength="${MAX_SCRIPT_CHARS117}" dir="auto"></textarea>
        <div class="setting-buttons">${selectField('voice', 'Host voice', hosts, state.voice76)}<button class="button primary">Write episode</button></div>
      </form>
    </section>
    <section class="setting-group" data-key="daily ${id}">
      <h2>New episodes by themselves</h2>
      <form class="key-field" data-submit="setDaily" data-id="${id}">
        <input class="input" type="time" name="text" value="09:00" aria-label="Render the next draft episode daily at" required />
        <button class="button">Set daily</button>
      </form>
      <p class="setting-note">Renders the next draft episode daily at this time, while Vexora is open.</p>
    </section>`
}

/**
 * The type asks for a label for each status, so a new status does not compile until it has one
 * here.
 */
const states: Readonly<Record<Episode['status'], string>> = {
  draft: 'Draft',
  ready: 'Ready to publish',
  published: 'Published',
}
/** In the form that all clips have: 24,000 samples a second, two bytes each. */
const bytesPerMinute = 2_880_000

/**
 * One row, with the details below it when this is the open episode. While it is being spoken, the
 * progress takes the place of status and length.
 */
function episodeRow(episode: Episode): Markup {
  const { episode_id: id, title, status, audioBytes } = episode
  const part = rendering.get(id)
  // 7,200,000 bytes are 2.5 minutes and are shown as 3; anything shorter than half a minute still
  // counts as 1.
  const minutes = Math.max(1, Math.round(audioBytes / bytesPerMinute))
  // Compared with `undefined` because progress starts at 0, which is falsy but does mean that the
  // episode is being spoken.
  const about = part === undefined ? line(states[status], audioBytes > 0 && `${minutes} min`) : speaking(part)
  const row = actionRow({ title: title || 'Untitled episode', about, press: 'openEpisode', id })
  return html`<div data-key="${id}">${row}${id === open.id && drawEpisode(episode)}</div>`
}

/**
 * The part is the share of chunks already done: with three chunks it shows 0%, 33% and 67%.
 */
const speaking = (part: number) => `Speaking… ${Math.round(part * 100)}%`

/**
 * The buttons follow the state of the episode. While it is being spoken, it can be neither
 * rendered again, published nor deleted. Deleting also waits while it has a public address or an
 * unconfirmed removal: `finishHosting` finds open removals by going through the episodes, so the
 * mark would be lost with the episode. The player appears only once `findSound` has set an
 * address.
 */
function drawEpisode(episode: Episode): Markup {
  const { episode_id: id, script, status, audioUrl, removal117, cover } = episode
  const isBusy = rendering.has(id)
  return html`<div class="record-detail">
    ${cover && html`<img class="podcast-cover" src="${cover}" alt="Cover" loading="lazy" />`}
    ${open.address && html`<audio controls preload="metadata" src="${open.address}"></audio>`}
    <p class="podcast-script" dir="auto" tabindex="0">${script}</p>
    <div class="setting-buttons">
      ${!isBusy && recordButton(hasSound(episode) ? 'Render again' : 'Render', 'render', id, hasSound(episode) ? '' : 'primary')}
      ${!isBusy && status !== 'published' && hasSound(episode) && recordButton('Publish', 'publish', id, 'primary')}
      ${audioUrl && recordButton('Unpublish', 'unpublish', id)}
      ${!isBusy && !audioUrl && !removal117 && recordButton('Delete', 'deleteEpisode', id)}
    </div>
    ${isAble('pictures') && status !== 'published' && lineForm({ submit: 'makeCover', id, label: 'Cover prompt — what should the square cover show?', button: 'Cover', most: 400 })}
  </div>`
}

/**
 * Finds the sound of an episode and shows its player. An empty address means that there is none to
 * play.
 */
async function findSound(id: string): Promise<void> {
  const { episode } = podcastFindEpisode117(id) ?? {}
  const address = episode ? await episodeAddress(episode) : null
  // Another episode may have been opened during the wait, or this one closed; without this check
  // the other one would get the wrong sound.
  if (open.id !== id) return
  open.address = address ?? ''
  repaint()
}

/** What has become of it, for whoever looks elsewhere meanwhile. */
function tell(outcome: { ok: boolean; error?: string }, done: string): void {
  // `||` and not `??`, since a failure can carry an empty message, which would make an empty
  // notice.
  if (outcome.ok) notify20('done', done)
  else notify20('fail', outcome.error || 'That did not work — try again.')
}

/**
 * The first argument is the `id` given in the markup, the second the form or element that was
 * used. Handlers that don't need the first call it `_`.
 */
export const presses = {
  makeSeries(_: string, form: HTMLElement): void {
    const title = takeName(form, { message: 'Give the series a title first.' })
    if (!title) return
    tell(podcastCreateSeriesArgs117(title), `Series “${title}” made.`)
    ;(form as HTMLFormElement).reset()
  },
  writeEpisode(_: string, form: HTMLElement): void {
    // The names of the fields, `title`, `topic`, `script` and `voice`, become the keys of the
    // wish, so they have to agree with what `podcastCreateEpisodeArgs117` reads.
    const wish = Object.fromEntries(new FormData(form as HTMLFormElement)) as Record<string, string>
    const made = podcastCreateEpisodeArgs117(wish)
    tell(made, made.ok ? `Episode ${inQuotes(made.episode.title)} written — render it when you are ready.` : '')
    // Leaves before the reset, so a refused script stays in the form and can be corrected.
    if (!made.ok) return
    ;(form as HTMLFormElement).reset()
    // Unfolds the new episode at once; it has not been spoken, so there is no address to look for.
    open = { id: made.episode.episode_id, address: '' }
  },
  openEpisode(id: string): void {
    // Pressing the open episode again folds it up. The lookup below still runs then, but its
    // result is dropped, as the id no longer agrees.
    open = { id: open.id === id ? '' : id, address: '' }
    void findSound(id)
  },
  async render(id: string): Promise<void> {
    const made = await podcastRenderEpisode117(id)
    tell(made, made.ok ? `Episode ${inQuotes(made.title)} is ready to listen to.` : '')
    // A new rendering revokes the former address, so the player needs the new one. After a failure
    // this finds the earlier sound, if there is one.
    await findSound(id)
  },
  publish: async (id: string) =>
    tell(await podcastPublishEpisode117(id), 'Published — the episode is live on your feed.'),
  unpublish: async (id: string) =>
    tell(await podcastUnpublishEpisode117(id), 'Unpublished — the episode is back to a draft.'),
  deleteEpisode,
  deleteSeries(id: string): void {
    // The series is removed right here, before the undo is offered; what `removeSeries` returns is
    // handed over for putting it back.
    offerUndo('Series deleted', removeSeries(id))
  },
  async makeCover(id: string, form: HTMLElement): Promise<void> {
    // Taken before the wait, so the notice can name the episode whatever happens to it meanwhile.
    const { title = '' } = podcastFindEpisode117(id)?.episode ?? {}
    tell(await podcastCoverEpisode117(id, takeLine(form)), `Cover set for ${inQuotes(title)}.`)
  },
  // Plans a job that stays tied to the series by `seriesId`. The title in its text is the one of
  // this moment and does not follow a later change.
  setDaily(seriesId: string, form: HTMLElement): void {
    const series = state.podcastCatalog117.series.find(({ series_id }) => series_id === seriesId)
    const time = takeLine(form) || '09:00'
    if (!series) return
    // A weekly rule with all seven days comes to a daily one.
    schedulerMirrorAdd20({
      kind: 'podcast117',
      rule: { kind: 'weekly', time, days: [1, 2, 3, 4, 5, 6, 7] },
      text: `Render the next episode of “${series.title}”`,
      chatId: state.currentChatId,
      extra: { seriesId },
    })
    notify20('done', `Daily render set for ${time} — the next draft episode renders on schedule.`)
  },
  async moveFeed(id: string, form: HTMLElement): Promise<void> {
    // Read before the question is asked, so what stood in the form at the press is what counts. An
    // empty title is passed on as no new title.
    const title = takeLine(form)
    const about =
      'Its subscribe link changes, as you may want when the link has got around. The old one then only says where the podcast is, and whoever has subscribed does so once more.'
    if (!(await confirmDlg132('Give the podcast a new address?', about, 'New address', 'primary'))) return
    tell(await podcastMoveFeed117(id, title), 'The podcast has a new address.')
  },
  async copy(text: string): Promise<void> {
    // `text` is the link or the embed code itself, which the rows give as their `id`. When copying
    // fails, nothing is said.
    if (await copyText(text)) notify20('done', 'Copied.')
  },
}

export const changes = {
  series(id: string): void {
    selectSeries(id)
    // The open episode belongs to the series that was left.
    open = { id: '', address: '' }
  },
}

/**
 * Forgets the open episode, so a lookup that is still under way finds another id and writes
 * nothing.
 */
export function closed(): void {
  open = { id: '', address: '' }
}
