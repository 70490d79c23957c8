/*
 * Holds the emoji of every built-in sticker as one compact text for each pack, and turns the texts
 * into a single map by id when somebody first asks for it. The order in the table becomes the
 * order of the map, so moving a pack or a name changes the order in which callers see stickers.
 * Beside it lies a map that starts empty and is shared: `custom` writes and reads it directly,
 * apart from the built-in ones.
 */
import type { Sticker } from '@/lib/messenger/areas/stickers'

/**
 * The built-in packs in their order, each sticker as name and emoji. Ids are stored in people's messages, so names never
 * change. The start loads this table for the chat list; the pictures' addresses stand in `catalogue`.
 */
const PACKS: Record<string, string> = {
  'tumbel-live': `like 👍 dislike 👎 fire 🔥 love ❤️ please 🥺 applause 👏 kiss 😘 cool 😎 facepalm 🤦
    shocked 😱 sick 🤢 neutral 😐 eye-roll 🙄 hug 🤗 laugh 😂 cry 😭`,
  'velmi-santa': `hi 🎅 list 🤔 garland 🎄 chimney 😳 cookies 🍪 cocoa 😴 wow 😮 gift 🎁 love 😍 sack 💪
    party 🎉 snow ❄️`,
  'velmi-cloud': `like 👍 dislike 👎 fire 🔥 love ❤️ please 🥺 applause 👏 kiss 😘 cool 😎 facepalm 🤦
    shocked 😱 sick 🤢 neutral 😐 eye-roll 🙄 hug 🤗 laugh 😂 cry 😭`,
  axolotl: `axolotl-emotions/angry 😠 axolotl-emotions/confused 😕 axolotl-emotions/crying 😭
    axolotl-emotions/happy 😊 axolotl-emotions/laughing 😂 axolotl-emotions/love-eyes 😍
    axolotl-emotions/party 🎉 axolotl-emotions/sad 😢 axolotl-emotions/sleep 😴
    axolotl-emotions/surprise 😮 axolotl-emotions/thinking 🤔 axolotl-emotions/wink 😉
    applause 👏 cool 😎 disgust 🤢 dislike 👎 eye-roll 🙄 facepalm 🤦 fire 🔥 heart-hug 💗
    hug 🤗 kiss 😘 like 👍 love ❤️ neutral 😐 please 🥺 shock 😱`,
  'velmi-dracula': `laugh 😂 evil 😈 wink 😉 wine 🍷 pleased 😌 angry 😠 garlic 😱 coffin 😴 trick-or-treat 🎃`,
  sinful: `eshyo-pyat-minut 😴 eto-na-chyornyy-den 💰 eto-ne-ya 😅 hudet-s-ponedelnika 🍰 oy-vsyo 🙄
    ty-syel-posledniy 😈 u-menya-svoya-versiya 😏 ya-ne-zlyus 😤 ya-prosto-podozhdu 😇`,
  coffee: `derzhi-teplo 🤍 eto-baza 👌 ne-trogat-do-kofe 😑 nu-vsyo-ya-zakipayu 😡 obnimayu 🤗
    pereryvchik 🍪 po-kofeyku 😌 rabotaem 💻 seychas-otvechu ⏳ utro-dobrym-ne-byvaet ☕
    ya-bez-sil 🥱 ya-v-resurse 💪`,
  zodiac: `aquarius ♒ aries ♈ cancer ♋ capricorn ♑ gemini ♊ leo ♌ libra ♎ pisces ♓ sagittarius ♐
    scorpio ♏ taurus ♉ virgo ♍`,
  'zodiac-cn': `dog 🐕 dragon 🐉 goat 🐐 horse 🐎 monkey 🐒 ox 🐂 pig 🐖 rabbit 🐇 rat 🐀 rooster 🐓
    snake 🐍 tiger 🐅`,
  halloween: `ghost 👻 skeleton 💀 bat 🦇 pumpkin 🎃 cat 🐈‍⬛ sleep 😴 zombie 🧟 magic 🪄`,
  'halloween-planets': `pumpkin-planet 🎃 sleepy-moon 😴 vampire-planet 🧛 witch-saturn 🧙 angry-mars 😡
    ghost-planet 👻 mummy-jupiter 😛 zombie-earth 🧟 shy-venus ☺️ icy-neptune 🥶 party-uranus 😉
    suspicious-mercury 🤨`,
  'new-year-planets': `santa-saturn 🎅 gift-earth 🎁 sleepy-moon 😴 tangled-jupiter 😅 snow-neptune ❄️
    love-venus 🥰 party-uranus 🥳 grumpy-mars 😠 cookie-mercury 🍪 tree-planet 🎄 snowangel 😇
    cocoa-moon ☕ surprise-gift 😲 disco-saturn 🤩 snowman-earth ⛄ sparkler-planet 🎇`,
  'meme-cats': `shaka 🤙 polite 🙂 scream 😱 teary 🥺 milk 😇 heart-glasses 😍 round 😑 business 😏
    side-eye 😒 angry 😠 shadow 🙀 sleepy 😴 shrug 🤷 chonk 🐈 annoyed 😤 leg-up 🙋 cheeks 🥰
    prank 😈 big-nose 😊 salute 🫡 relax 😌 pink-awe 🤩 sneeze 🤧 heart ❤️`,
  business: `thumbs-up 👍 chart 📈 cash 💵 money-rain 🤑 laptop 💻 briefcase 💼 sunglasses 😎 car 🚗
    watch ⌚`,
  beach: `surf 🏄 float 🌊 icecream 🍦 sandcastle 🏰 sunbathe 😎 snorkel 🤿 volleyball 🏐 coconut 🥥
    shell 🐚 crab 🦀 watermelon 🍉 beach-dance 🕺 umbrella ⛱️ sunscreen 🧴 pineapple 🍍
    frisbee 🥏 towel 😌 lifeguard 👍 splash 💦 hammock 😴 camera 📸 flamingo 🦩 beach-bag 👜
    starfish ⭐`,
  dance: `disco 💃 robot 🤖 hiphop 😎 breakdance 🤸 salsa 💃 moonwalk 🕺 shuffle 👟 ballet 🩰 rock 🤘
    tango 🌹 silly 🤪 celebrate 🎉 dab 🔥 twist 🎶 flamenco 💃 tap 🎩 kpop 💜 charleston 🎷
    popping 💪 folk 😆 hula 🌺 swing 👫 headphones 🎧 freestyle ✨`,
  dragons: `hello 👋 love ❤️ sleep 😴 angry 😤 laugh 😂 sad 😢 wow 😮 snack 😋 cool 😎 fly 🐉 shy ☺️
    party 🥳`,
  'space-delivery': `hello 👋 laugh 😂 shock 😱 angry 😡 cry 😭 love 🥰 thumbs-up 👍 facepalm 🤦 sleep 😴
    pizza 🍕 dance 🕺 think 🤔 panic 🏃 cool 😎 teleport ✨ bye 🛸`,
}

/** Stickers that people made, as far as they were shown to this page; `custom` fills it. */
export const customStickers = new Map<string, Sticker>()

/**
 * `pack` can't be had from the id: `axolotl-emotions/happy` belongs to the pack `axolotl`,
 * although its id begins with another folder.
 */
type NamedSticker = { id: string; emoji: string; pack: string }

/**
 * Each match is a name, exactly one space and an emoji, so line breaks and indents between the
 * pairs are skipped. A break between a name and its own emoji would shift the pairs: the emoji
 * would be taken for the next name. From `tumbel-live`, the text "like 👍 dislike 👎" gives
 * `tumbel-live/like` with 👍 and `tumbel-live/dislike` with 👎.
 */
const stickersOf = ([pack, text]: [string, string]): NamedSticker[] =>
  [...text.matchAll(/(\S+) (\S+)/g)].map(([, name = '', emoji = '']) => ({
    // A name with a folder of its own keeps it.
    id: name.includes('/') ? name : `${pack}/${name}`,
    emoji,
    pack,
  }))

/**
 * Undefined until the first call of `namedStickers`, then kept as long as the page lives.
 */
let byId: Map<string, NamedSticker> | undefined

/** All built-in stickers by id, in their order. */
export const namedStickers = (): ReadonlyMap<string, NamedSticker> => {
  // Entries of an object come in the order they were written as long as no pack's name is a whole
  // number, since such keys would move to the front. If two stickers had the same id, the later
  // one would take the place of the earlier without an error.
  byId ??= new Map(
    Object.entries(PACKS)
      .flatMap(stickersOf)
      .map(sticker => [sticker.id, sticker]),
  )
  // Every caller gets this same map; only the type keeps them from changing it.
  return byId
}
