// The GIFs that can be found, the most popular first: a sticker that moves on a ground.
// Ids stand in people's messages and reactions, so they never change.

const ROWS = `
partycat     | dance/celebrate                | jump   | confetti #ffd23f #ff9f43 | wide   | Ура, праздник          | Party time          | поздравляю день рождения танец happy birthday dance hooray
catlove      | meme-cats/heart                | pulse  | hearts #ff8fb1 #ff5d8f   | square | Люблю                  | Love you            | сердце кот обнимаю heart cat
thumbsup     | business/thumbs-up             | nod    | rays #4fc3f7 #2b8be0     | square | Отлично                | Great job           | лайк класс да хорошо like yes ok good
laughdragon  | dragons/laugh                  | shake  | stripes #7ed957 #46b35a  | wide   | Ха-ха-ха               | So funny            | смех смешно дракон lol haha laugh dragon
hellodragon  | dragons/hello                  | sway   | dots #ffc53d #ff9f43     | tall   | Привет                 | Hello               | здравствуй дракон hi hey wave dragon
goodmorning  | coffee/utro-dobrym-ne-byvaet   | sway   | rays #ffe27a #ffb443     | wide   | Доброе утро            | Good morning        | кофе завтрак coffee
goodnight    | axolotl-emotions/sleep         | float  | stars #3b3a78 #24235a    | wide   | Спокойной ночи         | Good night          | сон спать аксолотль sleep bed axolotl
wowcat       | meme-cats/scream               | zoom   | rays #ff7a59 #ef3f50     | square | Что?!                  | Wow                 | шок кот удивление omg shock surprised cat
disco        | dance/disco                    | sway   | spots #7a5cff #3c2a8f    | tall   | Танцы                  | Let’s dance         | диско вечеринка music disco party
thankyou     | axolotl/heart-hug              | pulse  | hearts #ffb3cc #ff7aa8   | square | Спасибо                | Thank you           | благодарю обнимаю аксолотль thanks hug axolotl
crying       | axolotl-emotions/crying        | shake  | drops #8fc7ff #4f8dff    | square | Грустно                | So sad              | плачу слёзы аксолотль cry tears sad axolotl
applause     | axolotl/applause               | shake  | confetti #ffe27a #ffb443 | wide   | Браво                  | Bravo               | аплодисменты молодец clap well done
coffeebreak  | coffee/po-kofeyku              | sway   | dots #d9b38c #a97c50     | square | По кофейку?            | Coffee break        | кофе перерыв work break
working      | meme-cats/business             | shake  | stripes #9fb0cc #6d7fa3  | wide   | Работаю                | Working hard        | работа кот офис busy work office cat
moneyrain    | business/money-rain            | jump   | rays #7ed957 #2f9e5b     | tall   | Деньги!                | Money               | зарплата богатство cash rich salary
moonwalk     | dance/moonwalk                 | slide  | spots #5d6fa8 #2f2740    | wide   | Лунная походка         | Moonwalk            | танец ухожу dance bye leave
snowman      | new-year-planets/snowman-earth | sway   | snow #9fd8ff #5aa9e6     | square | Зима пришла            | Winter is here      | снег снеговик новый год snow snowman new year
christmas    | velmi-santa/gift               | jump   | snow #ef5d6c #c23347     | tall   | С Новым годом          | Merry Christmas     | подарок рождество санта new year gift santa
fireworks    | new-year-planets/sparkler-planet | pulse | stars #3b3a78 #24235a   | wide   | С праздником           | Happy New Year      | салют новый год fireworks party
halloween    | halloween/pumpkin              | zoom   | spots #ff8f4a #7a3b8f    | square | Хэллоуин               | Happy Halloween     | тыква страшно pumpkin scary
ghost        | halloween/ghost                | float  | stars #6d5acf #3c2a8f    | tall   | Бу!                    | Boo                 | привидение страшно ghost scary
facepalm     | space-delivery/facepalm        | nod    | stripes #ffb443 #ff8f4a  | square | Рука-лицо              | Facepalm            | стыдно ужас oh no fail
pizza        | space-delivery/pizza           | slide  | dots #ffd23f #ef5d6c     | wide   | Пицца едет             | Pizza time          | еда голодный доставка food hungry delivery
thinking     | axolotl-emotions/thinking      | sway   | dots #b9a7ff #8c6cf0     | square | Надо подумать          | Let me think        | хм вопрос аксолотль hmm question axolotl
sleepycat    | meme-cats/sleepy               | nod    | stars #5d6fa8 #34437a    | wide   | Хочу спать             | So sleepy           | устал кот сон tired sleep cat
shrugcat     | meme-cats/shrug                | jump   | stripes #4fc3b0 #2b9486  | square | Не знаю                | I don’t know        | кот пожимает idk whatever cat
angrycat     | meme-cats/angry                | shake  | rays #ff7a59 #c23347     | square | Злюсь                  | So angry            | кот злой mad cat grr
surf         | beach/surf                     | sway   | waves #4fc3f7 #2b8be0    | wide   | На волне               | Surfing             | море лето отпуск sea summer holiday
flamingo     | beach/flamingo                 | float  | waves #7fe3e0 #35b5c4    | tall   | Отпуск                 | On vacation         | море лето фламинго sea summer holiday
icecream     | beach/icecream                 | nod    | dots #ffc7de #ff8fb1     | square | Мороженое              | Ice cream           | лето вкусно summer yummy
robot        | dance/robot                    | jump   | stripes #b9c6de #7f93b8  | tall   | Робот                  | Robot dance         | танец бип dance beep
rock         | dance/rock                     | shake  | spots #ef3f50 #4a1f3c    | wide   | Рок!                   | Rock on             | музыка концерт music concert
breakdance   | dance/breakdance               | spin   | rays #4fc3b0 #2b7f8f     | square | Брейк-данс             | Breakdance          | танец кручусь dance spin
dab          | dance/dab                      | zoom   | stripes #ff8f4a #ef5d3c  | wide   | Вот так!               | Nailed it           | победа круто win cool yes
kissaxolotl  | axolotl/kiss                   | pulse  | hearts #ffc7de #ff8fb1   | tall   | Целую                  | Kiss                | поцелуй люблю аксолотль love mwah axolotl
please       | meme-cats/teary                | pulse  | dots #ffe0b0 #ffb877     | square | Ну пожалуйста          | Pretty please       | прошу кот глазки beg eyes cat
salute       | meme-cats/salute               | nod    | stripes #4f8dff #2b57c4  | square | Есть!                  | Yes, sir            | понял кот принято roger ok cat
goodbye      | space-delivery/bye             | float  | stars #34437a #1d2450    | wide   | Пока!                  | Bye bye             | до свидания космос ufo see you goodbye
panic        | space-delivery/panic           | slide  | rays #ffd23f #ff8f4a     | wide   | Паника!                | Panic               | бегу опаздываю run late help
fire         | velmi-cloud/fire               | zoom   | spots #ff8f4a #c23347    | square | Огонь                  | That’s fire         | круто горячо hot cool
cool         | axolotl/cool                   | slide  | stripes #7fe3e0 #35b5c4  | wide   | Круто                  | Cool                | очки аксолотль sunglasses axolotl
hug          | velmi-cloud/hug                | pulse  | hearts #b9a7ff #8c6cf0   | square | Обнимаю                | Big hug             | обнимашки люблю love cuddle
flydragon    | dragons/fly                    | float  | clouds #9fd8ff #5aa9e6   | wide   | Лечу!                  | On my way           | еду дракон fly coming dragon
eyeroll      | axolotl/eye-roll               | nod    | dots #d3daf0 #9fb0cc     | square | Ну-ну                  | Eye roll            | закатываю глаза аксолотль whatever sure axolotl
`

/**
 * Pixels of the film for each shape a row may name. `make.mjs` draws its canvas at this size and
 * packs the MP4 from it unscaled, so both numbers have to stay even: the `yuv420p` format it uses
 * halves the colour in both directions. The small WebP and GIF are 200 wide whatever the shape,
 * which makes a wide one 200 by 150 and a square one 200 by 200.
 */
const SIZES = { wide: [480, 360], square: [400, 400], tall: [360, 480] }

/** Width and height are those of the film. */
export const gifs = ROWS.trim()
  .split('\n')
  .map(row => {
    // Cells are taken by position, so each row needs all eight in this order, and no cell may hold
    // a `|` itself. The padding that lines the columns up is cut off here. The `trim` of the whole
    // text matters as well: without it the line break after the opening backtick would make a
    // first row with no `look`, and the next line would throw. `sticker` is a path below
    // `assets/stickers` without its ending: `dance/celebrate` is read from `dance/celebrate.webp`.
    // `motion` has to be a key of `motions` in `make.mjs`.
    const [id, sticker, motion, look, shape, ru, en, words] = row.split('|').map(part => part.trim())
    // `confetti #ffd23f #ff9f43` gives the pattern `confetti`, the light colour `#ffd23f` and the
    // deep one `#ff9f43`. Just one space may stand between them, as a second would put an empty
    // string in place of a colour. The pattern has to be a key of `grounds` in `make.mjs`. The
    // colours become the two ends of the gradient behind the sticker, light at the top left and
    // deep at the bottom right.
    const [pattern, light, deep] = look.split(' ')
    // `wide` gives 480 and 360. A shape that `SIZES` lacks has nothing to take apart, so a
    // misspelt one throws as soon as the module is imported, for whoever imports it, and not just
    // for that row.
    const [width, height] = SIZES[shape]
    // `words` stays one string, Russian and English together, and is not split here. The title
    // comes in both languages under `ru` and `en`. The first row becomes `partycat`, moving by
    // `jump` over `confetti`, 480 by 360, titled `Ура, праздник` and `Party time`. The order of
    // the rows is kept. The `id` also names the files that `make.mjs` writes, `partycat.mp4`,
    // `partycat.webp` and `partycat.gif`, so two rows with the same id would overwrite each
    // other's.
    return { id, sticker, motion, pattern, light, deep, width, height, title: { ru, en }, words }
  })
