// Two people who keep each other company know each other by a made-up handle alone.
const ADJECTIVES =
  'Brave Bright Calm Cheerful Clever Cosy Curious Daring Diligent Eager Easy Faithful Focused Friendly Gentle Glad Hopeful Humble Jolly Keen Kind Lively Lucky Merry Mindful Nimble Patient Peaceful Playful Quiet Ready Relaxed Serene Steady Sunny Thoughtful Tidy Warm Wise Witty'
const ANIMALS =
  'Albatross Badger Bear Beaver Bison Crane Deer Dolphin Dormouse Eagle Falcon Finch Fox Gecko Hare Hedgehog Heron Ibex Jay Koala Lark Lynx Marten Mole Moose Newt Otter Owl Panda Pelican Penguin Puffin Rabbit Raven Robin Seal Sparrow Stork Swift Tortoise Turtle Walrus Wombat Wren'

const pick = (words: string) => {
  const list = words.split(' ')
  return list[Math.floor(Math.random() * list.length)] ?? ''
}
/** Such as "FocusedFalcon". */
export const newHandle = (): string => pick(ADJECTIVES) + pick(ANIMALS)
