import { expect, test } from 'vitest'
import { askedBeside, clauseOf } from '#wishes/clauses'

test.each([
  [
    'Remind me at 6 to call mum. Also, how long do I roast a 2 kilo chicken?',
    'call mum',
    'Remind me at 6 to call mum.',
    'how long do I roast a 2 kilo chicken?',
  ],
  [
    'Wake me in 20 minutes and what is the capital of Peru?',
    'wake up',
    'Wake me in 20 minutes',
    'what is the capital of Peru?',
  ],
  [
    'How long do I boil potatoes? and remind me at 7 to put them on',
    'put them on',
    'remind me at 7 to put them on',
    'How long do I boil potatoes?',
  ],
  [
    'can you put flour on the list and also whats 30% of 85?',
    'flour',
    'can you put flour on the list',
    'whats 30% of 85?',
  ],
  [
    'Set a timer for 10 minutes and tell me what 15% of 80 is',
    'timer',
    'Set a timer for 10 minutes',
    'tell me what 15% of 80 is',
  ],
  [
    'Metti il latte sulla lista e dimmi come si dice grazie in tedesco',
    'latte',
    'Metti il latte sulla lista',
    'dimmi come si dice grazie in tedesco',
  ],
  [
    'put milk and eggs on the shopping list, remind me at 5 to go shopping and tell me how long eggs keep',
    'go shopping',
    'put milk and eggs on the shopping list, remind me at 5 to go shopping',
    'tell me how long eggs keep',
  ],
  ['draw a cat and then tell me a joke', 'a cat', 'draw a cat', 'tell me a joke'],
  ['Zeichne eine Katze und erzähl mir einen Witz', 'a cat', 'Zeichne eine Katze', 'erzähl mir einen Witz'],
  ['dibuja un gato y cuéntame un chiste', 'a cat', 'dibuja un gato', 'cuéntame un chiste'],
  ['Draw a cat and tell me the capital of Peru', 'a cat', 'Draw a cat', 'tell me the capital of Peru'],
  ['dessine un chat et donne-moi la capitale du Pérou', 'chat', 'dessine un chat', 'donne-moi la capitale du Pérou'],
  ['画一只猫，告诉我秘鲁的首都', '一只猫', '画一只猫', '告诉我秘鲁的首都'],
  ['add milk and translate good morning into French', 'milk', 'add milk', 'translate good morning into French'],
  ['draw a cat and write me a poem about it', 'a cat', 'draw a cat', 'write me a poem about it'],
  ['Wake me at 7 and tell me a joke', 'wake up', 'Wake me at 7 and tell me a joke', ''],
  ['Wake me at 7 and tell me how the weather is', 'wake up', 'Wake me at 7 and tell me how the weather is', ''],
  ['schau auf choir.example nach, wer am Sonntag singt', 'choir.example', 'schau auf choir.example nach', ''],
  ['open choir.example, and what is 30% of 85', 'choir.example', 'open choir.example', 'what is 30% of 85'],
  [
    'draw a poster and write a big SALE at the top',
    'a poster with a big SALE at the top',
    'draw a poster, write a big SALE at the top',
    '',
  ],
  ['add milk, eggs and bread to my list', 'milk, eggs, bread', 'add milk, eggs and bread to my list', ''],
  ['Erinner mich um 6 an die Wäsche, ja?', 'Wäsche', 'Erinner mich um 6 an die Wäsche, ja?', ''],
  ['Could the title be a bit shorter?', 'shorter title', 'Could the title be a bit shorter?', ''],
])('of “%s” the order “%s” stands in “%s”, and “%s” is asked beside it', (message, what, clause, beside) => {
  const found = clauseOf({ what }, message)
  expect([found, askedBeside(message, [found])]).toEqual([clause, beside])
})

test.each([
  ['draw a cat and a dog', 'a cat and a dog'],
  ['draw a cat and make it blue', 'a cat'],
  ['draw a cat and write Happy Birthday underneath', 'a cat'],
  ['draw a cat and give me the picture', 'a cat'],
  ['zeichne eine Katze und schreib "Alles Gute" drunter', 'Katze'],
  ['make a note of it and translate it', 'note'],
])('“%s” is all of one picture, note or file', (message, what) => {
  const found = clauseOf({ what }, message)
  expect([found, askedBeside(message, [found])]).toEqual([message, ''])
})
