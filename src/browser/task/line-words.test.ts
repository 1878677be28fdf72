/*
 * Checks that the lines of a task's card are told in the language of its order, which is
 * recognised from the instruction alone. The first table feeds finished English lines to taskLine;
 * the second lets lvWallLine107 write the line first. What a page or the planner said has to come
 * through word for word.
 */
import { expect, test } from 'vitest'
import { ChromeError } from '#browser/chrome/actions'
import { mcTrouble } from '#browser/chrome/page-lost'
import { taskOf } from '#browser/task/judging.fixture'
import { taskLine } from '#browser/task/line-words'
import { lvWallLine107 } from '#browser/task/who-began'
import type { TaskWall } from '#chats/browser-cards'
import type { Message } from '#core/records'

/**
 * Takes the English from where it is made, so a sentence reworded there without its translations
 * fails here. The `!` holds because both codes used below are ones that mcTrouble knows.
 */
const inOwnChrome = (code: string) => mcTrouble(new ChromeError(code))!

// Each row is the order, the English line and what the card shows. Names and times are fitted in
// as well: "Prix" gets French quotation marks, and 03:00 becomes "3 Uhr". After "Found: " the
// page's English stays, though the words before it are translated. An English order gets its line
// back unchanged.
test.each([
  ['Busca el precio en shop.example', "Couldn't finish: the page is gone.", 'Sin terminar: la página ya no está.'],
  [
    'Such den Preis auf shop.example',
    `Couldn't finish: The browser could not open just now (there is no connection). If today's browser time is spent, it resets at 03:00.`,
    'Nicht zu Ende gebracht: Der Browser ließ sich gerade nicht öffnen (es gibt keine Verbindung). Falls die Browserzeit für heute verbraucht ist: Um 3 Uhr beginnt sie neu.',
  ],
  [
    'Cherche le prix sur shop.example',
    `That didn't work: "Prix" did not appear on the page`,
    "Cela n'a pas marché : « Prix » n'est pas apparu sur la page",
  ],
  [
    'Such den Preis auf shop.example',
    inOwnChrome('not_connected').line,
    'Die Vexora-Erweiterung wurde erneuert oder getrennt, und damit gehört dein Chrome wieder dir allein. Geh dort zur Seite dieses Auftrags, drück den Vexora-Knopf, dann „Connect“ und „Let Vexora use this tab“. Drück danach „Erledigt, weiter“.',
  ],
  [
    'Cerca il prezzo su shop.example',
    inOwnChrome('content_timeout').ending!,
    'Non finito: La pagina nel tuo Chrome non risponde. Ricaricala e chiedimelo di nuovo.',
  ],
  // The planner's own words and those of a page are left alone.
  [
    'Such den Preis auf shop.example',
    "Couldn't go on: Es fehlt die Größe.",
    'Es geht nicht weiter: Es fehlt die Größe.',
  ],
  ['Such den Preis auf shop.example', 'Found: There is no lamp.', 'Gefunden: There is no lamp.'],
  ['find the price', "Couldn't finish: the page is gone.", "Couldn't finish: the page is gone."],
])('for “%s”, “%s” reads “%s”', (instruction, line, shown) => {
  expect(taskLine(taskOf(instruction), line)).toBe(shown)
})

// The wall decides which step is asked for, and isOwnChrome which browser the line speaks of.
test.each<[wall: TaskWall, isOwnChrome: boolean, shown: string]>([
  [
    'sign-in',
    false,
    'Ein geplanter Auftrag wartet in Vexoras Browser auf dich: Dort braucht es eine Anmeldung. Öffne ihn und mach selbst weiter.',
  ],
  [
    'paused',
    true,
    'Ein geplanter Auftrag wartet in deinem Chrome auf dich: Dort braucht es einen Schritt, den nur du machen kannst. Öffne ihn und mach selbst weiter.',
  ],
])('a routine that stops before “%s” says so in the language of its order', (wall, isOwnChrome, shown) => {
  const lvTask = {
    ...taskOf('Such den Preis auf shop.example'),
    origin107: 'scheduled' as const,
    mcMode19: isOwnChrome,
  }
  // The message holds the same task object, so the line written through it can be read from
  // lvTask.lines below.
  const message: Message = { role: 'assistant', content: '', ts: 0, lvTask }
  // For a scheduled task the last line is not this hint but one that says where the task waits.
  lvWallLine107(message, wall, 'Sign in there, then go on.')
  expect(taskLine(lvTask, lvTask.lines!.at(-1)!)).toBe(shown)
})
