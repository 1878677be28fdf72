/** How people who speak English say what belongs to an order. No border stands here: whoever builds a pattern of it sets them. */
export const en = {
  // How a new password is to be
  passwords: /passwords|passphrases|pins|codes/u,
  password: /password|passphrase|pin|code/u,
  pins: /pins?|pin-?codes?/u,
  digits: /digits?|numbers?/u,
  places: /digits?/u,
  ofDigits: /digit/u,
  letters: /letters?/u,
  signs: /characters?|chars?|signs?/u,
  capitals: /capitals?|capital letters?|upper-?case/u,
  smallLetters: /lower-?case|small letters?/u,
  symbols: /symbols?|special characters?|special/u,
  random: /random/u,
  long: /long/u,
  lengthOf: /length(?: of|:)?/u,
  couple: /(?:a )?couple of|a pair of/u,
  without: /without|no/u,
  // “What have I spent today, without the order?”
  leavesOut: /without|except(?: for)?|apart from|not counting/u,
  only: /only|just/u,
  /** What stands before a day that is each of them, as in “every Sunday”, “le dimanche” */
  beforeEachDay: /every|each/u,
  sameTime: /(?:(?:at )?the )?same (?:time|hour)/u,
  alike: /ditto|likewise/u,

  // How a reminder is to come
  loudly: /out loud|aloud/u,
  spoken: /spoken|(?:said|read|spoken) (?:out loud|aloud)/u,
  andReadIt:
    /(?:,|,? and) (?:please )?(?:read|say|speak) (?:it|that|this) (?:out to me|out|to me|(?:to me )?(?:out loud|aloud))|,? and (?:please )?(?:have|get) (?:it|that|this) (?:read|said|spoken)(?: out| to me)?(?: (?:out loud|aloud))?/u,
  // “Push it to 11, just tonight”, “Friday instead”
  earlyInDay: /(?:nice and |very |bright and )?early(?! (?:afternoon|evening))|first thing/u,
  justOnce:
    /(?:just|only)(?: for)? (?:today|tonight|tomorrow|now|once)|(?:just |only )?(?:this (?:once|time)|for once)|(?:today|tonight|tomorrow|once) only/u,
  onlyThen: /only|just/u,
  forThen: /for|just|only/u,
  thatTime: /today|tonight|tomorrow|this time/u,
  instead: /instead/u,
  wouldBe: /would be/u,
  inTime: /in time|on time|early enough/u,
  sayIt: /(?:please )?(?:say|speak|read) (?:it|that|this) (?:out loud|aloud)/u,
  spokenReminder: /(?:spoken|voice) reminder/u,
  speaks: /read|say|sing|speak|practi[sc]e|recite/u,
  toDo: /to|about/u,
  chat: /chat|conversation/u,
  inMy: /(?:and )?(?:in|into) (?:the |my )?/u,
  called: /called|named|titled/u,
  doneThere: /post|share|send|vote|write|ask|answer|reply|talk|look/u,

  // What is counted: "I ran 5 km, log it"
  logIt:
    /(?:please )?log (?:it|that|this|them)|add (?:it |that )?to my log|put it in my log|(?:in|to) my log|(?:track|record) (?:it|that)|(?:note|write) (?:it|that) down|note it|keep a (?:log|record) of (?:it|that|this|them)/u,
  logs: /log|record|add to my log|expense/u,
  logThat: /(?:log|record|track|note)[,:]? that/u,
  progress: /progress/u,
  theOrMy: /the|my/u,
  andAHalf: /and a half/u,
  over: /over/u,
  setsOf: /sets? of/u,
  outOf: /out of/u,
  sleep: /sleep/u,
  night: /night/u,
  beforeOrAfter: /(?:after|before)(?:wards)?/u,
  bought: /bought/u,
  got: /got|picked up/u,
  lacks: /(?:we|i|we['’]re|i['’]m|we are|run|ran|running|nearly|almost) (?:need (?:some|more)|out of|low on)|we need/u,
  noneLeft:
    /no (?:\p{L}+ ){1,3}left|(?:is|are|\p{L}+['’]s) (?:all )?(?:gone|used up|empty)|(?:ran|run) out|there['’]?s no/u,
  hasThem: /(?:i|we)(?:['’]ve| have)(?: got)?(?! to)|already (?:have|got)|in the bag|packed/u,
  promised:
    /promised|gave (?:him|her|them|\p{L}+) my word|told (?:him|her|them|\p{L}+) (?:that )?(?:i['’]d|i['’]ll|i would|i will|(?:s?he|they)['’]d (?:have|get))/u,
  costs: /costs?/u,
  forPrice: /for/u,
  spentOn: /on|for/u,
  spentAt: /in|at/u,
  of: /of/u,
  and: /and/u,
  // It goes on from “Remind me to …”.
  andToDo: /(?:and|also|plus)(?: also)?(?= to )/u,
  besideCount:
    /think|guess|believe|already|night|i|i've|i'm|just|did|had|been|for|of|to|the|was|off|from|up|out|also|today|yesterday|please|times|last|myself|that|done|made|get|got|it|and|ago|put|a|my/u,

  // What is asked of it: "How far did I run this week?"
  asksOfLog:
    /how (?:far|much|many|long|often|heavy|did my|has my)|when did i(?: last)?|when was my last|did i|what(?:'s| is| was) my|what's the|what d(?:o|id) i|what have i|total spending|my (?:spending|average)|longest|furthest/u,
  ofMe: /i|i've|my/u,
  ofSomebody: /(?:did|does|has|is) my son/u,
  advice: /should|could|would|can|must|needs?|have to|ought|will|if/u,
  spans: /days?|weeks?|months?/u,
  most: /longest|furthest|farthest|highest|biggest|most expensive/u,
  least: /shortest|lowest|smallest|cheapest/u,
  average: /average/u,
  besideQuestion:
    /expensive|money|total|totally|altogether|all|then|last|night|did|since|between|days?|time|most|far|long|much|many/u,

  // People and animals, as they are called within a family: first those whose name is often told along
  kin: /son|daughter|brother|sister|husband|wife|partner|boyfriend|girlfriend|nephew|niece|cousin|grandson|granddaughter|cat|dog|neighbou?r|boss/u,
  otherLiving:
    /mother|father|mum|mom|dad|parents|kid|child|children|baby|grandma|grandpa|gran|nan|aunt|uncle|friend|mate|colleague|horse|puppy|kitten/u,

  // What stands somewhere, where two of it make no sum: a temperature, a height, the reading of a meter
  standing:
    /\p{L}*temperat\p{L}*|temp|\p{L}*fever\p{L}*|height|waist|(?:gas|electric(?:ity)?|power|water|heat(?:ing)?) meter|\p{L}*meter readings?|odometer|mileage/u,

  // The shape of a picture. Behind the second of each, "a wide river" is in the picture, and "wide, please" is its shape
  upright:
    /for (?:my|a|the|your) (?:phone|mobile)|phone (?:wallpaper|background|screen)|portrait (?:format|mode|orientation)/u,
  uprightAlone: /in portrait|upright|taller|vertical/u,
  wide: /landscape (?:format|mode|orientation)|desktop (?:wallpaper|background)|wallpaper/u,
  wideAlone: /wide(?:r|screen)?|in landscape|panorama/u,
  square: /square/u,
  media: /wallpapers?|pictures?|images?|photos?|formats?|banners?|backgrounds?|videos?|version/u,
  pictures: /pictures|images|photos|drawings|videos/u,
  from: /of|from|with/u,

  // What of the weather
  hoursAhead: /(?:next|coming) (?:[\p{L}\d]+ )?hours?/u,
  daysAhead: /forecasts?|days|\d+[\s-]day|week-?ends?|rest of the (?:week|month)|outlook/u,
  now: /now|currently|at the moment/u,
  byNow: /so far|by now|now|in total|in all|altogether/u,
  belongs: /belongs?|(?:should|was|were|is|are) (?:meant |supposed )?(?:to )?(?:be |go )?(?:for|on|onto)/u,
  stillThere:
    /(?:(?:hey|hello|hi),? )?(?:are )?(?:you|u) (?:still )?(?:there|here|awake|listening)|(?:is )?any(?:one|body) there/u,

  // A build may be asked for a change as well as told: "could it be blue?"
  couldItBe: /can|could|should/u,

  // While something is made: "How far are you?"
  howFar:
    /(?:how far (?:along )?(?:are you|is (?:it|that|the (?:app|build|site|website|page|project|game))|have you (?:got|come)|along)|how(?:'s|’s| is) (?:it|that|the (?:app|build|site|website|page|project|game)) (?:going|coming(?: along)?|doing)|(?:are you|is (?:it|that|the (?:app|build|site|website|page|project|game))) (?:almost |nearly )?(?:done|ready|finished|there)|(?:almost |nearly )?(?:done|ready|finished)|how (?:much )?long(?:er)?(?: (?:will|does|is) (?:it|that|this)(?: still)?(?: (?:going to )?(?:take|be))?)?|what(?:'s|’s| is) the (?:status|progress)|status|progress|still (?:building|working|at it))(?: (?:yet|now|already|so far|with (?:it|that|the (?:app|build|site|website|page|project|game))))?/u,

  // What takes back what was done last, and what may be called out before it
  calls: /no|oh|oops|wait|hold on|actually|sorry/u,
  undo: /(?:undo|revert|scratch(?= ))(?: (?:(?:all|both|everything)(?: of)?(?: (?:that|it|this|them))?|that|it|this|them|those))?(?: (?:too|as well|again))?|take (?:(?:all (?:of )?)?that|it(?: all)?|them) back/u,
  bringBack: /(?:put|bring|get) (?:it|that) back|restore(?: (?:that|it|this))?/u,
  // Said of what was just taken back
  keepsIt: /(?:keep (?:it|that)(?: in)?|leave (?:it|that) in)(?: after all)?|i (?:do|still) (?:need|want) (?:it|that)/u,
  undoChange: /(?:undo|revert|take back) (?:the )?(?:last )?(?:change|update|build|edit)/u,

  // Whose mail is waited for, or about what: "a mail from the landlord", but not "from now on"
  sentBy: /from/u,
  noSender: /now|here|today|new|e?-?mail/u,
  titles: /mr|mrs|ms|dr|prof/u,
  mailAbout: /(?:mails?|messages?|something|anything) about/u,

  // An event by its day alone
  thatOf: /the one (?:on|of)/u,

  // Which files of a project are to be changed
  onPage: /(?:in|into|on|onto|to) (?:\p{L}+ ){0,2}(?:page|site|website|screen)/u,
  makesFile: /create|add|make|write|new|generate/u,

  // A text that is to become a file: one that has yet to come, one that stands elsewhere, and how a letter begins
  textToCome:
    /(?:text|texts|words|content|notes?|message|article|draft|recipe|list|poem|story|letter) (?:that |which )?i(?:(?:'ll| will| shall|'m going to| am going to|'m gonna|'m about to| am about to) (?:now |then |soon )?(?:give|send|paste|write|type|post|share|dictate)| (?:give|send|paste)(?: you| in| here)* (?:next|now|soon|later|in a (?:moment|second|minute|bit)))|my next messages?/u,
  textElsewhere: /previous message|i pasted|pasted above|your report|file i uploaded/u,
  dear: /dear|hi|hello/u,

  // Which of several files are meant, and in which order
  theFile: /the|my|your|this|that/u,
  aNew: /an|another/u,
  exceptFile: /without|except(?: for)?|(?:all|everything|them) but|not/u,
  inThe: /in (?:the|my)/u,
  allOfThem: /these|those|them|all|both|everything/u,
  goesFirst: /(?:(?:goes|comes) )?(?:at the )?(?:first|front|beginning|start)/u,
  goesLast: /(?:(?:goes|comes) )?(?:at the )?(?:last|end|final)/u,
  firstComes: /first|(?:begin(?:ning)?|start(?:ing)?) with/u,
  appends: /append|attach|add|tack|stick/u,
  toIt: /to|onto/u,
  behindIt: /behind|after/u,
  photo: /photo|picture|image/u,
  wordFile: /word|docx?/u,
  sheetFile: /excel|xlsx|spreadsheet|workbook/u,
  slides: /powerpoint|pptx|slides|presentation/u,

  // What is wanted with the files of a build. Each word of such a message has to be among these
  deletesFile: /erase/u,
  sendsFile: /send|give|share|download|attach|show|post|see|view|get|display/u,
  printsFile: /print|paste|copy/u,
  codeOfFile: /code|codes|content|contents|source|text|plain|chat/u,
  asFile: /as (?:a )?file|download|attach/u,
  noFile: /no files?|not in a file/u,
  writesFile: /write|create|make|add|generate|build|finish/u,
  renamesFile: /rename|renames|renaming|renamed/u,
  newName: /to|into|as/u,
  isThere: /does|do|is|are|there|exist|exists|we|you|have|got/u,
  besideOrder: /you|me|us|i|want|need|to|like|let|have|and|now|just|only|also|then|hi|asked|ask|for/u,
  besideFile:
    /the|a|an|my|our|here|file|files|of|whole|full|complete|entire|current|finished|called|named|again|once|more/u,
  inProject: /in|inside|from|of|part|the|this|my|that|project|build|zip|app|there|already|file/u,
  again: /now|again|too|for|me/u,
  behindFile: /as|a|file|here|out|once|more|not|no/u,
  files: /file|files/u,
  myFiles: /my files/u,
  listsFiles: /what|which|list|show|many|give|see|names/u,
  besideList:
    /what's|whats|how|all|is|are|there|does|do|it|have|has|we|i|contain|contains|made|created|written|wrote|did|name|names/u,
  whatIsInside:
    /(?:what's|whats|what is|what) (?:all )?(?:inside|in there|(?:in|inside) (?:this|the|my|it)(?: (?:project|build|zip|archive))?)/u,
  missing: /missing|remaining/u,
  theOne: /it|that|this|over/u,

  // Whether a reminder leans on the talk before it: what stands for a thing that was named, and verbs and words that mean nothing alone
  pointsBack:
    /it|its|it['’]s|th(?:at|is|ese|ose|em|ey|eirs?|ere)|him|he|hers?|his|she|both|the (?:rest|same|others?)|(?:other|second|last|first|next) one|ones/u,
  oneToThree: /one|two|three/u,
  neverAlone: /measure|feed|take|give|call|pay|check|pick|hand|next|(?:an)?other/u,
  withoutThing: /bit|part|share|jobs?|tasks?|chores?|half|finish|ask|go|do|order|book|flip|stir|continue|try|begin/u,
  saysNothing: /go|can|may|up|back|more|some|\p{L}+(?:al|ck|er|te|ful)ly/u,
  number: /number/u,
  stillSpeaks: /i(?= (?!\p{L}+i(?!\p{L})))|i['’]\p{L}+|im|ill|ive|(?:it|that)['’]?s|maybe|or something|or whatever/u,

  // A note that was just kept: "and add that …", "add to that note too"
  thatNote: /(?:that|this|the|the same) note/u,
  too: /too|also/u,
  opens: /and|oh|also|please/u,
  addsThat: /add(?: also| too)*,? that /u,

  // Whoever was to do something by hand is through with it
  yourTurn: /(?:(?:please |you can )?(?:go|carry) on|your turn)(?: (?:now|please))?/u,
  signedIn: /(?:signed|logged) in/u,
  wrong: /wrong/u,
  // "Did them this morning", "did my back exercises", "did Bea's as well", "was great", "will do": who asks says of whom
  withoutSubject:
    /(?:and |but |so )?(?:(?:did|do|does) (?:them|him|me|us|too)|did \d+\p{L}*|did (?!you |s?he |they |we |it |i )(?:(?:the|my|our) )?\p{L}+ (?:as well|too)(?!\p{L})|did (?:my|the|our|some) (?:\p{L}+ )?\p{L}*(?:(?<!s)s|\p{L}{3}ing)(?=$|[,;.!]| (?:today|tonight|yesterday|this|already|earlier|btw|before|after|in|at|on|with)(?!\p{L}))|will do|(?:has|have|had) to|(?:has|have) been|(?:should|will|would|must|might) (?:be|come|arrive|get|take|cost|last|land|start|end|fit)|(?:is|are|was|were) (?:due|landing|arriving|expected|(?:on|at|in|from|for|by)(?!.*\b(?:ok|okay|fine|free|open|possible)\b))|(?:was|were) (?:a )?(?:great|good|fine|ok|okay|nice|lovely|amazing|awful|delicious|fun|really|very|too|so|quite)|(?:is|are) (?:done|fine|gone|ok|okay)|were (?:(?:all|nearly|almost|completely|totally|running) )*(?:out of|low on|short of)|(?:was|were|is|are) \d[\d.,]*|(?:has|have) (?:(?:cost|me|us|about|only) )*\d[\d.,]*)/u,
  // What is told of somebody in one or two words: who it is, and what they never eat or drink
  whoItIs: /\((?:the|my|our) (?:cat|dog|kitten|puppy|rabbit|horse|bird|neighbou?r|boss)/u,
  // What somebody can't eat has one root in most languages: “quelli senza uovo che è allergico”
  saidOfOne:
    /(?:he|she|they|\p{L}{3,}) (?:doesn['’]?t|don['’]?t|can['’]?t|no longer|never) (?:eats?|drinks?|smokes?)|\p{L}{3,} (?:can['’]?t|cannot|mustn['’]?t) have|(?:called|named)(?= \p{L})|i (?:hate|love|can't stand)|(?:is|am|are|ist|bin|es|soy|est|suis|è|sono|é|sou) (?:\p{L}+ )?(?:al+[eé]rg|intol|vegetar|vegan|diab[eéè]t|c(?:o)?el[ií]a)\p{L}*/u,
  // "Where I can write down my weight" only goes on
  whereOne: /where (?:i|you|we|they|one|people|every(?:body|one))/u,
  // What somebody was told, or has read
  heard:
    /i(?: was|'ve been| have been|'m| am) (?:just )?told|i (?:just )?(?:heard?|read)|it says|apparently|supposedly/u,
  // "My bank just called", and not "a café called Lago"
  rang: /(?:called|rang)(?= (?:me|us|and|to)(?!\p{L})|$)|phoned/u,
  // "Notiz zum Auto: …", "… titled Garage: …"
  titledAs: /called|named|titled/u,
  aboutThing: /about|regarding/u,

  // Whom a refusal to keep something speaks of: "don't write this down", and not "I never write anything down"
  someone: /i|i'm|i've|we|he|she|they/u,
  you: /you/u,
  // “Open from 9 to 18”: an hour before it does so
  begins: /start(?:s|ing)?|begin(?:s|ning)?|opens?/u,
  ends: /end(?:s|ing)?|close[sd]?|closing|shuts?|finish(?:es)?|(?:is|are) over|stops?/u,
  // “Tomorrow is another day” is no appointment.
  anotherDay: /(?:another|a new|a better|a different) day/u,
  thisThing: /this|that|it|it's/u,
  soOrBut: /so|but/u,
  aside: /but|just|all/u,
  // "I get up at 6", "i'm off to bed", "just got in from nights"
  tellsOfMe:
    /(?:i|ill|im|ive)(?!\p{L})|i['’]|(?:just |finally )?(?:(?:got|getting|came|coming) (?:in|back|home)|(?:back|home) from|off to|going to (?:bed|sleep)|finished work)(?!\p{L})/u,
  dontForget: /forget/u,

  // What a site calls the page that it shows in the place of one that it doesn't have
  notFound: /not found|forbidden|bad gateway/u,
  // A build goes on, and which of several apps is meant
  keepGoing: /go on|keep going|resume/u,
  theOther: /(?:the|my)\s+other/u,
  // "Stop what you're doing"
  whatYouDo: /(?:browsing|working)(?!\p{L})|(?:with )?what(?:ever|’s|'s)?(?: it is)? you(?:['’]?re| are) doing/u,
  // "Merge them and give it to me"
  handsOver: /(?:give|send|hand) (?:it|them)/u,
  // How well something is to be researched
  thoroughly: /(?:(?:very|really) )?(?:thoroughly|carefully|in depth|in detail)/u,
  aboutNews: /news|headlines/u,
  // A small model's whole answer to something that it was told
  nods: /saved|noted|added|done|okay|ok|remembered|got it|understood|will do|(?:i['’]m |i am )?on it|sure thing|absolutely|no problem|right away|consider it done|saved to (?:my )?memory|(?:i['’]ve|i have) (?:saved|noted|remembered) (?:this|that|it)/u,
  // What is said to thanks and to a greeting
  welcomes:
    /(?:you['’]?re|you are) (?:very |most |so )?welcome|my pleasure|any ?time|no (?:problem|worries)|(?:hi|hello|hey)(?: there)?/u,
  // What a question after a build is about
  ofBuild: /it|its|it's|this|that|they|app|page|site|website|game|code|project|button|files?/u,
  // Whether the Feed is to hold this alone, or in the place of something else
  onlyThis: /only|nothing but|instead/u,
  changesIt: /change|switch/u,
  weekend: /(?:on|at) the weekend/u,
  endOfMonth: /end of (?:the|this) month/u,
  // “Read 12 books by Christmas”: a day that a goal is to be reached by
  feasts: /christmas|new year|easter|whitsun/u,
  endOfYear: /end of (?:the|this) year/u,
  tasksOfDay: /to do/u,

  please: /please/u,

  // What a question after a page is about: the page itself, or one of the things there
  itThere: /it|its|it's|they|them|their|those|these|that|there/u,
  whichOfThem: /first|second|third|last|both|cheapest|newest/u,
  // "This chat", and no other
  thisChat: /(?:this|the) chat|this conversation/u,
  // One file of all that is asked for
  oneFile: /(?:an?|one|single)\s+(?:\p{L}+\s+)?(?:pdf|word|docx|excel|xlsx|file|document)/u,
  // "Yes, it is up."
  agrees: /yes|yep/u,

  // Whom a sentence is about: the user, somebody else, or nobody, since it only supposes or orders something
  theUser: /the user/u,
  i: /i/u,
  me: /me|myself|we|us/u,
  iDo: /im|ive/u,
  myOwn:
    /my (?:(?:first|full|last|new) )?(?:name|birthday|age|job|profession|home|address|flat|car|knees?|back|eyes|skin)/u,
  heDoes:
    /is|isn't|are|was|were|has|can|can't|cannot|could|will|won't|does|doesn't|lives|works|likes|loves|hates|wants|needs|eats|speaks|goes|said|says|told|called/u,
  they: /s?he|they|it|it's|he's|she's|they're/u,
  my: /my|our/u,
  /** "Tell him where I live" */
  iLive: /i(?:'m| am)? liv(?:e|ing)|to my (?:place|home|house)/u,
  his: /your|his|her|their|the|this|that/u,
  beforeThing: /since|after|with|for|from|under|at|in|on|near/u,
  who: /who|whose/u,
  dateOf: /(?:birthday|address) of/u,
  supposes: /i wish|if|whether/u,
  if: /if/u,
  butWhat: /and|but|so|what/u,
  imagines: /suppose|supposing|imagine|pretend|you are now|you're now|act as/u,
  shouldI: /(?:should|shall|can|could|may|might|must|would|will|do|did|am|was|have|had) i/u,
  withMy: /my|our|as an?|at/u,
  thatI: /that|in which|where/u,
  gotVet: /(?:(?:just|also|btw|and|still) )?(?:got|have|having|need|seeing|meeting)/u,
  remindMe: /(?:remind|wake) me(?! that)/u,
  storyWhere:
    /(?:poem|story|song|tale|novel|scene|sketch|toast|speech|letter|essay)[^.!?\n]{0,60}? (?:in which|where)/u,
  tellThem: /(?:translate|text|e-?mail) \p{L}+|(?:message|tell) (?:my|him|her|them|the) [^.!?\n]{0,60}?that/u,

  // What somebody has told the app before, or kept here, and what lies elsewhere
  toldYou:
    /(?:i|we)(?:['’](?:ve|d))? (?:\p{L}+ ){0,2}(?:gave|given|told|sent|showed|shown|asked) you\p{L}*|we(?:['’](?:ve|d))? (?:\p{L}+ ){0,2}(?:talked|spoken?|discussed)/u,
  keptHere:
    /(?:i|we)(?:['’](?:ve|d))? (?:(?:have|had|already|once|just|\p{L}+ly) ){0,2}(?:said|saved|kept|stored|wrote|written|noted|mentioned|complained|pasted|typed)|(?:everything|everywhere) for/u,
  onWeb: /web|online|google|internet/u,

  // What a model has found out about the user, as it writes it: "The user lives in Porto"
  livesIn: /(?:now |currently )?lives? in /u,
  hasBirthday: /'s birthday is /u,
  isAged: /is \d+ years old/u,
  isMarried: /is (?:married|single|divorced|engaged|widowed)/u,
  likes: /(?:now )?(?:likes|loves|enjoys|hates|dislikes|does not like|doesn't like) (.+)/u,
  worksAs: /(?:now |currently )?works as /u,
  isOrWorks: /is|works/u,
  // What is in many such sentences, and makes no two of them alike
  usualVerbs: /lives?|living|moved|works?|likes|hates|has|have/u,
  besideUser: /the|user|and/u,
  // Which words of a message bear that out: where somebody lives, and what is to be forgotten
  ofHomes: /\bliv|mov(?:e|ing)|home|hous|flat|apartment|from|\bhere|based|settl|resid|relocat|\b(?:i'm|im|am) in/u,
  forgets: /forget|delete|erase|remove/u,
  allOfMe: /all|everything|anything|about me|who i am/u,
  withSomebody: /with/u,
  ofSomeone: /of/u,

  // Things that are called in several ways, and otherwise in each language. Nothing but their names stands here
  aContract: /contract|agreement|lease/u,
  anInvoice: /invoice|bill/u,
  aForm: /form/u,
  aLetter: /letter/u,
  aCv: /cv|resume/u,
  anOffer: /offer|quote/u,
  aReceipt: /receipt/u,
  aReport: /report/u,
  aScan: /scan|scanned/u,
  aGift: /gift|present/u,
  aMother: /mum|mom|mummy|mother/u,
  aFather: /dad|daddy|father/u,
  aGrandma: /gran|granny|grandma|grandmother|nan|nana/u,
  aGrandpa: /grandpa|grandad|granddad|grandfather/u,
  aChild: /kid|child|children/u,
  aDoctor: /doctor|gp/u,
  aDentist: /dentist/u,
  aVet: /vet/u,
  aHairdresser: /hairdresser|haircut|barber/u,
  aCall: /call|ring|phone/u,
  aTrip: /trip|holiday|vacation|travel/u,
  aBirthday: /birthday|bday/u,
  aDinner: /dinner|supper/u,
  aLunch: /lunch/u,
  aBreakfast: /breakfast/u,
  groceries: /groceries|shopping/u,
  aCar: /car/u,
  aBike: /bike|bicycle/u,
  aFlat: /flat|apartment/u,
  aRent: /rent/u,
  rubbish: /rubbish|trash|garbage|bins/u,
  aSchool: /school/u,
  aGym: /gym|fitness/u,
  anExam: /exam|test/u,
  aTicket: /ticket/u,
  wifi: /wifi/u,
  aPassword: /password/u,
  aFilm: /film|movie/u,
  aMedicine: /medicine|meds|pills|medication/u,

  // What stays true of somebody, and how old they are
  lasts:
    /al+[eé]rg\p{L}*|intoler\p{L}*|vegetar\p{L}*|vegan\p{L}*|diabet\p{L}*|asthma\p{L}*|birthday\p{L}*|pregnant|married|engaged|divorced|retired|moved to|loves|hates|(?:doesn['’]?t|don['’]?t) (?:like|eat|drink)|called|named|works (?:at|as|in|for)/u,
  ofLife:
    /(?:is|are|turns|turned|turning)\s\d+\s(?:\p{L}+\s)?(?:days?|weeks?|months?|years?)|(?:turns|turned|turning)\s\d+(?![\p{L}\d:.,]|\s?(?:uhr|[ap]m|°))|being\san?\s\p{L}+/u,
  // Which of them the name of the user is asked for
  asksName: /my name|what am i called|who am i/u,
  // Of what is kept: what is late or forgotten, what has come, and one more of them
  reviews:
    /overdue|past due|workload|(?:forget(?:ting)?|missing) (?:any|some)thing|anything (?:that )?(?:i'm|i am|i) (?:forget\p{L}*|forgot|miss\p{L}*)/u,
  hasCome: /(?:is|are) here|(?:has |have )?(?:come|arrived)|\p{L}+['’]s here/u,
  forMe: /for me/u,
  onYou: /(?:on|for) you/u,
  oneMore: /another|one more/u,
  // "3.20, not 2.80", "no, 21": what puts an entry right
  notThat: /not|instead of/u,
  theFirst: /first/u,
  corrects: /no|sorry|actually|oops|ups|i meant?|correction/u,
  // What is measured of a body: "Peso do bebê"
  ofBody: /blood sugar|blood pressure|sugar|weight|temperature|fever|pulse|height/u,

  // What is to be looked up: the weather somewhere, a picture, a song, or what is new each day
  overThere: /(?:weather|rain(?:ing)?|snow(?:ing)?|hot|cold|warm|sunny|windy|like|it) (?:over |down |up )?there/u,
  here: /here/u,
  atHome: /(?:at )?home/u,
  inPlace: /in/u,
  or: /or|vs\.?/u,
  theSun: /(?:is|of) the sun/u,
  oughtToBe: /should (?:it|the|an?|my)/u,
  atWhich: /(?:at|on|to) (?:what|which|how many)/u,
  heat: /temperature|hot|warm|degrees/u,
  whatHour: /what(?:'?s)?/u,
  untilDay: /until|till?|through|between|from|starting/u,
  looksLike: /what .+ looks? like/u,
  ofLyrics: /lyric/u,
  ofVideos: /vid|clip|youtube/u,
  ofPictures: /pic|phot|imag/u,
  ofWiki: /wiki|enc/u,
  ofFilms: /film|movie/u,
  madeBy: /by/u,
  toDownload: /mp[34]|download/u,
  thorough: /dig deep(?:er)?|in depth|thorough(?:ly)?|with sources/u,
  asksNews:
    /(?:is|are) .* open (?:on|now|today|tomorrow|this|at)|did .* (?:win|lose) (?:today|yesterday|last night)|what (?:has )?happened (?:today|yesterday)|(?:when|until when|till when|how late|what time) (?:do|does|is|are|will) .*(?:close|open|shut)\p{L}*/u,
  newsTopic: /news|headlines|timetable|standings/u,
  mood: /good|great|bad|big|sad/u,
  asksYou: /(?:(?:what|who|where|how|why) )?are you/u,

  // “The wedding is on the 12th, I need the dress before”
  sooner: /before(?:hand)?/u,

  // “Add it and invite her”, and not “add the invitation”
  invitesHer: /(?:invite|add) (?:her|him|them|both|all of them|everyone)/u,
  invites: /invit\p{L}*/u,

  // “Delete all coffees before Monday”, “… over 3 euros”
  limits: /before|after|until|since|older|newer|over|under|above|below|more than|less than|only|first/u,

  // “I no longer eat that”
  noLonger: /no longer|any ?more/u,
  restsTillThen:
    /(?:is|are|it['’]?s|we['’]?re) (?:off|cancell?ed|on hold|paused)|no \p{L}+(?: \p{L}+)? (?:over|until|till?|during|before)|(?:has|have|having|takes?|taking|on) a break|off (?:until|till?|over|for|during)/u,
  // “A ticket to go home on Sunday” was not paid on Sunday
  inOrderTo: /to (?=(?:go|get|see|visit|fly|travel|drive|take|be) )/u,
  // “Leave for the airport, they land at 1”, where the flight is an hour late
  mayBeLate:
    /lands?|landing|gets? in|arriv(?:es?|ing|al)|comes?|coming|due|depart(?:s|ure)|leaves|flights?|planes?|trains?|bus|coach|ferry/u,
  // “9.50 at the market, I'll get the fish on Saturday”
  willDo:
    /(?:i|we)(?:['’]ll| will|['’]?m going| am going|['’]m (?:getting|buying|picking|paying|seeing))|gonna|going to/u,
  isToCome:
    /(?:he|she|they) (?:gives?|brings?|pays?)|comes|coming|arrives|arriving|due|should(?! have)|will (?:be|come|arrive)|(?:it|they)['’]ll/u,

  // “Not that I'm counting”
  concedes: /not that (?:i|it|he|she|we|you|they|there)/u,

  // “Lol why is it empty”, “ah, and tomorrow too”
  sighs: /lol|lmao|ha(?:ha)+h?|ugh|o+h+|ah+|h+mm?|wow|omg/u,
  // “If it rains on Sunday”
  onlyIf: /(?:only |but |even )?if/u,
  // “You’re a star”, said to the app
  // What follows is a text that is asked about: “How do you say “remind me at 6” in French?”
  asksOfWording:
    /how (?:do|would|can) (?:you|i|we) say|is this (?:right|correct)|(?:(?:can|could) you )?(?:check|correct) my (?:english|german|french|spanish|italian|grammar|spelling)/u,
  praisesYou: /(?:you['’]?re|you are|ur|u r) (?:an?|the|so|such|too|very|really|just) \p{L}+(?: \p{L}+)?/u,

  // “Lisa had her syrup at one”
  hadOrGiven: /had|took|taken|gave|given/u,
  // “Went to the gym today”
  hasBeen:
    /(?:i(?:['’]ve| have)? )?(?:just |also )?(?:went|been|did|had|took|taken|gave|given|played|trained|was at|drank|ate)/u,
  atMeal: /for (?:breakfast|brekk(?:ie|y)|brunch|lunch|dinner|tea|supper)/u,
  // “Had a terrible day”
  dayOrPart: /day|morning|afternoon|evening|night|week(?:end)?|time/u,
  // “Just this Monday, not every week”
  notEach: /not (?:every|each|always|all the time|weekly|daily)|(?:just|only) (?:the )?once/u,

  // What was bought is in the shop again: “Returned, too tight”
  gaveBack: /returned|refunded|got a refund|(?:gave|paid|brought) (?:it|them|me|us|that) (?:all )?back/u,

  // “Tell him what she says”: hers is the text, and not the address
  passesOn: /what (?:she|he|they)(?:['’]s| has| have)? (?:just )?(?:says?|said|writes?|wrote|written)/u,

  // What a message is to say begins here: “write to Ann that I swim every Tuesday”
  itsText: /that|saying/u,
  // “I look forward to hearing from you” stands in any letter
  ofLetters:
    /look(?:ing)? forward to|hear(?:ing)? (?:back )?from you|let (?:me|us) know|(?:do not|don['’]t) hesitate|please find|find(?:s)? you well|hope (?:you(?:['’]re| are)|all is) (?:doing )?well|(?:any|further) questions|with reference to|in response to your|at your (?:earliest )?convenience/u,
  // “… about peanuts no hazelnuts”: what is put right in the middle of a sentence
  thinksAgain: /no|sorry|wait|hang on|actually|i mean|or rather|make that|scratch that/u,
  // “A cake with no eggs”, “say sorry to Ann”, “can’t wait”
  beforeNo:
    /(?:to|not|can['’]?t|says?|a|so|am|with|has|have|had|is|are|was|be|there|and|but|or|got|get|wants?|the|my|for|of|in|means|eats?|drinks?|what|it|i|we|they|you|he|she|hmm?|oh|ah|okay|ok|well)(?:['’](?:s|ve|m|re|d|ll))?/u,
  // “… on the list how many do I need”: a question or a request that begins without a comma, as it is dictated
  turnsToAsk:
    /(?:what|how|when|where|why)(?: (?!(?:i|you|we|they|he|she|it|the|to|my|our) )\p{L}+){0,2} (?:is|are|was|were|do|does|did|can|could|should|would|will|have|must) \p{L}+|(?:what|how|where|when)['’]?s (?:the|an?|my|it|that|this|your|in)|(?:is|are|do|does|can|should|will) (?:i|it|they|these|those|there|that(?! (?:i|he|she|it|we|they|you|the|my) ))|(?:can|could|would) you|(?<!(?:to|i|you|we|they|must|or) )(?:write|draft) (?:\p{L}+ an?|me|him|her|them|us|an?)/u,
  // What was just said is to be changed: “can we make that a goal”, “could we move it to 9?”, “me lo ricordi?”
  // "Really?" wants no more than a nod.
  wantsNod: /(?:really|innit|seriously|understood|wow|ouch)/u,
  couldWe:
    /(?:can|could) we (?:please )?(?:make|move|change|push|postpone|turn|set|call) (?:it|that|this|them)(?! to (?:the|my|our))/u,

  // “I'm off to bed, wake me at seven” means the morning
  forTheNight: /(?:to|in|into|for) bed|good night|bedtime/u,
  thisWeek: /this(?: coming)? week/u,
  sleepsNow:
    /(?:a|my|some) (?:\p{L}+ )?nap|nap(?:ping)?|l(?:ie|ying|ay(?:ing)?) down|(?:off|going|try(?:ing)?) to sleep|(?:from|off|after|done with) (?:the |my )?night(?:s| shift)/u,

  // A folder for chats, which people make by hand
  newProject:
    /(?:make|create|start|set up|open|add)(?: me| us)?(?: an?)?(?: new)? project(?! (?:plan|proposal|list|idea|timeline|in|with|that|using))/u,

  // “She cancelled Friday's”, “the second one's off”
  calledOff:
    /cancell?(?:ed|ing|s)|cancels|call(?:ed|s) (?:it |that )?off|pulled out|f(?:ell|alls) through|(?:is|are|ones?|['’]?s|['’]re)(?<!(?:this|his) is) (?:now )?off(?! \p{L})|(?:isn['’]?t|aren['’]?t|not) happening/u,
  // “No need, Paul's getting some”, right after a reminder for it
  notNeeded:
    /(?:(?:it|that)['’]?s )?(?:no need|not (?:needed|necessary))(?: any ?more| now| after all)?|(?:i |we )?(?:don['’]?t|won['’]?t) need (?:it|that|to|one|them)(?: any ?more| now| after all)?/u,

  // What is bought for its code alone, and “<then>”, of which the user has said no more
  giftCards:
    /(?:gift|steam|itunes|apple|google[ -]play|amazon|paysafe|xbox|playstation|psn|visa|prepaid)[ -]?(?:gift[ -]?)?(?:cards?|codes?)/u,
  atThatTime: /then/u,
  // A part of a sum, and no more than that: “47 at Aldi, of which 13 on nappies”
  partOfSum: /of (?:which|that|it)|including/u,
  // The same, right behind the number of that part: “47 at Aldi, 13 of that on nappies”
  ofThatSum: /of (?:which|that|it|those)/u,

  // “Moving”, of “the to-do list for moving”: a list with such an aim is none of the tasks of every day
  leadsToAim: /for|on|at|in/u,
  // What people meet for, where nobody says “meeting”
  gatherings: /sync|stand-?up|call|retro(?:spective)?|kick-?off|workshop|interview/u,
  // “I want to save 2000 euros” is called “Save 2000 euros”
  aimsTo:
    /i(?:['’]d| would)? (?:like|love|hope|plan) to|(?:i )?(?:need|want)(?: to)?|i(?:['’]m| am) going to|my (?:new )?goal is to/u,
  // Before the day by which a goal is to be reached
  byThen: /by|until|['’]?till?|before/u,
  // “Boat costs”, to be summed up
  costsOf: /costs?/u,
  asExpense: /as (?:an )?(?:expenses?|spending|costs?|income)/u,
  // Before the last day of a reminder: “from today to Friday”
  afterThen: /after/u,
  untilThen: /until|till?|(?<=(?:from|starting) (?:today|tomorrow|\d)[^,;]{0,15}\s)to/u,
  todayAndTomorrow: /today and tomorrow/u,

  // What asks whether a mail or a site is genuine: “Is that really from my bank?”, “Is lamps.example safe?”
  really: /really|genuine|phishing/u,
  ofTrust: /safe|legit|legitimate|real|fake|scam|trust\w*|reliable/u,
  // “Notify me if flight KQ100 is delayed”
  ifOrWhen: /if|when|once|as soon as/u,
  // “Save some pictures” keeps no note
  somePictures: /pictures?|photos?|images?|videos?/u,

  // “My passport expires on 3 May, remind me”
  ofMine: /my/u,
  // “Tell me to feed the cat”, “ask me for my weight”: the user does it
  toldToDo:
    /tell (?:me|us) (?:to|that(?= (?:the|my|our|i|we|it|there|s?he|they)(?!\p{L})))|ask (?:me|us)(?: for|(?= (?:how(?! to)|if|whether|what i)(?!\p{L})))/u,

  whom: /him|her/u,

  // “At four, uh five”
  mendsTime: /uh|erm|oh|ah|hm+|rather/u,

  // “Save that as Cabin”
  asName: /as|under/u,

  // What stands for a thing that was named, and for nothing else: “remind me of that”
  justThat: /(?:(?:all|both) of )?(?:it|that|this|these|those|them|both)(?: too)?/u,

  // Whoever was spoken of, one or several
  oneOfThem: /her|him/u,

  allOfThese: /them/u,

  // “His number”
  whoseItIs: /his|her|their/u,

  above: /above/u,

  thisOrThe: /this|that|the/u,

  endsInThat: /this|that|it/u,

  // What may stand behind a text: “this recipe for pancakes”
  leadsToTopic: /for|of|about|from|to|with|on|in|how|above/u,

  // “For my Biology course”
  courses: /course|class|lecture/u,

  forPurpose: /for/u,

  // “Push it back by another hour”
  byAmount: /by|back(?: by)?/u,

  oneMoreOf: /another/u,

  toTime: /to|for/u,

  // “What’s on tonight?”, at or on some site
  onSite: /(?:at|on|according to)(?: the)?/u,

  didOneself: /(?:did|have|has|had|was|were) (?:i|we|my)/u,

  // “By the end of Oct”
  lateIn: /by|of|until|end/u,

  shortMonths: /jan|feb|mar|apr|jun|jul|aug|sept?|oct|nov|dec/u,

  // “The list for the party”
  whoseList: /for|of/u,

  // “Lake Road 9 on 5 May”
  onDay: /on/u,

  // “Put his things on a list of their own”
  lists: /(?:my|all|the|our|both)(?: \p{L}+){0,4} lists/u,
  listApart:
    /(?:its|their|his|her|an?) own (?:\p{L}+ )?list|separate list|list (?:of (?:its|their|his|her) own|apart)/u,

  // “Delete all my routines” leaves the reminders
  theReminders: /reminders?/u,
  theRoutines: /routines?/u,
  manyTasks: /reminders|routines|tasks/u,

  // With what goals begin
  aims: /learn|run|read|save|lose|get|eat|sleep|quit|stop|become|finish|write|travel|visit/u,
  // What is said instead of that for which the app has asked: “I'll tell you later”, “you decide”
  saysOther:
    /let me|wrong|my bad|i(?:['’]ve)? changed my mind|nothing|skip (?:it|that|this)|in a (?:minute|second|sec|bit|moment|while)|(?:i(?:['’]?ll| will| can) )?(?:tell|let) you (?:know )?(?:later|tomorrow|in a|when|soon)|(?:i )?(?:dunno|don['’]?t know|can['’]?t think|have no idea|forgot what i)|no idea|not sure|you (?:decide|choose|pick)|up to you|surprise me|(?:have you |got |do you have )?any (?:ideas|suggestions)|(?:i )?(?:don['’]?t|do not) (?:need|want) (?:it|one|that|this)|(?:the )?(?:usual|same as)|actually|sorry|(?:can|could|would|will) (?:you|u)|(?:tell|show|give|send|read|ask|help) (?:me|us)|translate|explain|summari[sz]e/u,
  // A message that wants a note and doesn’t say yet what stands in it
  yetToSay: /(?:please |quickly )?(?:jot|note|write|take) (?:something|a thing|sth) down(?: for me)?(?: please| pls)?/u,
}
