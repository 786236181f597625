// Cuts the icon font down to the icons that the window shows: node tools/icons.mjs [more names …]
// Writes renderer/src/assets/icons.woff2 and renderer/src/lib/icons/glyphs.ts. Run it when the code names an icon that is not in there yet.
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import * as fontkit from 'fontkit'
import subsetFont from 'subset-font'

const at = (path) => fileURLToPath(new URL(`../${path}`, import.meta.url))
const list = at('renderer/src/lib/icons/glyphs.ts')
const file = readFileSync(at('node_modules/material-symbols/material-symbols-outlined.woff2'))

// What is there stays, so that an icon somebody has chosen never disappears; then what the sources write beside "icon".
const kept = [...readFileSync(list, 'utf8').matchAll(/([a-z0-9_]+):[0-9a-f]+/g)].map((match) => match[1])
const sources = ['renderer/src', 'shared', 'main', 'bridge'].flatMap((folder) =>
  readdirSync(at(folder), { recursive: true })
    .filter((name) => /\.tsx?$/.test(name))
    .map((name) => readFileSync(at(`${folder}/${name}`), 'utf8')),
)
const written = sources.flatMap((text) => [...text.matchAll(/icon\w*\b[^'"\n]{0,12}['"]([a-z0-9_]+)['"]/gi)].map((match) => match[1]))
// Older names of renamed icons still work, so the font itself is asked, not a list of its names.
const names = [...new Set([...kept, ...written, ...process.argv.slice(2)])].sort()

const font = fontkit.create(file)
const characters = new Map(font.characterSet.map((point) => [font.glyphForCodePoint(point).id, point]))
const points = new Map()
for (const name of names) {
  const { glyphs } = font.layout(name)
  const point = glyphs.length === 1 ? characters.get(glyphs[0].id) : undefined
  if (point) points.set(name, point)
}

// Written as characters: icon names as text would pull every icon back in.
const subset = await subsetFont(file, String.fromCodePoint(...points.values()), {
  targetFormat: 'woff2',
  variationAxes: { GRAD: 0, opsz: 24 },
})
writeFileSync(at('renderer/src/assets/icons.woff2'), subset)

const lines = ['']
for (const [name, point] of points) {
  const word = `${name}:${point.toString(16)}`
  if (`${lines.at(-1)} ${word}`.length > 130) lines.push(word)
  else lines[lines.length - 1] = `${lines.at(-1)} ${word}`.trim()
}
writeFileSync(
  list,
  `// Written by tools/icons.mjs: the icons in assets/icons.woff2 and their characters.\nexport const glyphList =\n${lines
    .map((line, k) => `  '${line}${k < lines.length - 1 ? " ' +" : "'"}`)
    .join('\n')}\n`,
)
console.log(`${points.size} icons, ${Math.round(subset.length / 1024)} kB`)
