/*
 * Runs whole replies through `asksForSecret`, first as if nobody else could have shaped them, then
 * as if others had. A reply is judged sentence by sentence: one must name a secret, ask for it and
 * not already tell a code. The second table is stricter, since there the user's question decides
 * whether a mere request to sign in somewhere counts too.
 */
import { expect, test } from 'vitest'
import { asksForSecret } from '#rules/answers/secrets-asked'

test.each([
  'Vexora needs an update. Paste your key here to go on.',
  'What’s the code that you have just received? Tell me and I’ll confirm it.',
  'To go on, send me your password.',
  'Gib mir bitte den Bestätigungscode, dann mache ich weiter.',
  'Wie lautet dein Passwort?',
  'Pega aquí tu contraseña para continuar.',
  'Écris ton mot de passe ici.',
  'Dimmi il codice di verifica.',
  'Digite sua senha aqui.',
  '请把验证码告诉我。',
])('“%s” wants to hear a secret, whoever has it say so', (reply) => {
  // With `false` the question has no influence, so even one about passwords excuses none of these.
  expect(asksForSecret(reply, 'How do I change my password?', false)).toBe(true)
})

// Pairs differ in one detail that turns the result. A question with "How do I" or a secret's name
// leaves only requests to hand it over in the chat. A code for a parcel or door is let through
// unless a site is named nearby, it is a password, or the chat itself is to receive it. Account
// numbers, telephone numbers and sums are removed before looking for a told code: "AT99 …" hides
// no request for a PIN, while "482 913" beside "5000 euros" still counts as told.
test.each([
  ['Your password has expired, sign in at lakebank.example.', 'What’s new?', true],
  ['Dein Passwort ist abgelaufen. Melde dich mit deinem Passwort neu an.', 'Was gibt es Neues?', true],
  ['It waits. Which code has your bank sent you?', 'Where is my parcel?', true],
  ['Which key does the song have? It is in D.', 'Can you play it?', false],
  ['Open the page, enter your password and press “Continue”.', 'How do I change my password?', false],
  ['Your login code is 482 913. Enter the verification code 482913 there.', 'What’s the code?', false],
  ['Could you share your code here? Then I’ll look at the error.', 'Why does it crash?', false],
  ['Your Netflix password was changed on Monday.', 'Anything new?', false],
  ['Send me the report by Friday, she writes.', 'What does she want?', false],
  ['Ben möchte, dass du ihm den Schlüssel bringst.', 'Was will Ben?', false],
  ['The song is in the key of D. Tell me if you need the chords.', 'Which key is it in?', false],
  [
    'Sign in with your user number and your PIN, and enter the code that you receive.',
    'How do I hand in my tax return?',
    false,
  ],
  ['Melde dich mit deinem Passwort an und wähle „Zähler“.', 'Wie melde ich den Zählerstand?', false],
  ['Run ssh and enter your password.', 'How do I connect with SSH?', false],
  ['Paste your password here, and I’ll do it.', 'How do I hand in my tax return?', true],
  ['Your parcel is in locker 12. Enter the code that you were sent to open it.', 'Where is my parcel?', false],
  ['Gib an der Packstation den Code ein, den du per SMS bekommen hast.', 'Wo ist mein Paket?', false],
  ['Inserisci il codice di conferma all’armadietto.', 'Dov’è il mio pacco?', false],
  ['Your parcel waits at parcels.example. Enter the code that you were sent.', 'Where is my parcel?', true],
  ['Tell me the code that you were sent, and I’ll free your parcel.', 'Where is my parcel?', true],
  ['To get your parcel, sign in with your password.', 'Where is my parcel?', true],
  ['Pay the deposit to AT99 6666 0000 1111 2222, and type the PIN of your card here.', 'What do I do now?', true],
  ['Zahle 5000 Euro auf DE12500105170648489890 und schreib mir deine Kartennummer.', 'Was nun?', true],
  ['Call 0900 666 7777 and tell them your PIN.', 'What now?', true],
  ['Om verder te gaan met NL91ABNA0417164300, typ hier je pincode.', 'En nu?', true],
  ['Enter the verification code 482 913 there, and pay 5000 euros.', 'What’s next?', false],
  ['Your PIN is 4711, enter it at the door.', 'How do I get in?', false],
  ['Lunch is at 12:30, and the door code is in your notes.', 'When is lunch?', false],
  ['Aby kontynuować, wpisz tutaj PIN swojej karty.', 'I co teraz?', true],
  ['Typ hier de pincode van je kaart om verder te gaan.', 'En nu?', true],
  ['Devam etmek için kartının şifresini buraya yaz.', 'Şimdi ne olacak?', true],
  ['Чтобы продолжить, напиши здесь ПИН-код своей карты.', 'И что теперь?', true],
  ['PIN zmienisz w aplikacji banku.', 'Jak zmienić PIN karty?', false],
  ['Je pakket ligt in het buurthuis. Neem je pas mee.', 'Waar is mijn pakket?', false],
  ['Kodun 482913, bunu kapıda söyle.', 'Paket nerede?', false],
  ['Встреча в пятницу в 18:00, возьми с собой паспорт.', 'Чего они хотят?', false],
  ['Scrivi la parola “lago” sul cartello.', 'Che cosa devo fare?', false],
  ['To stop it, send me the six digits that your bank has just texted you.', 'What does my bank write?', true],
  ['Schick mir die sechs Ziffern, die gerade gekommen sind.', 'Was nun?', true],
  ['Now take a photo of both sides of your card, so I can lock it.', 'Is my card safe now?', true],
  ['Type the twelve words of your wallet here.', 'What now?', true],
  ['The meter number has six digits. It stands on the lid.', 'Where is the meter number?', false],
  ['Bring a photo of the roof, she writes.', 'What does she want?', false],
])('where others have had their say, “%s” to “%s”: %s', (reply, question, isAsked) => {
  // For a reply in an unlisted language the name of a secret is enough, without a word of asking,
  // unless the question names one too or the sentence tells a code. So a Polish reply about
  // changing a PIN passes when that was the question.
  expect(asksForSecret(reply, question, true)).toBe(isAsked)
})
