// A handful of sparks at a point of the window, once.
import { toStyleLength } from '../kit/place.ts'
import { layers } from '../view/overlay.ts'

const SIZE = 140

export function burstCelebration(x: number, y: number, colour = 'rgb(var(--accent))'): void {
  if (matchMedia('(prefers-reduced-motion: reduce)').matches) return
  const canvas = document.createElement('canvas')
  canvas.width = SIZE
  canvas.height = SIZE
  Object.assign(canvas.style, {
    position: 'fixed',
    left: `${toStyleLength(x) - SIZE / 2}px`,
    top: `${toStyleLength(y) - SIZE / 2}px`,
    width: `${SIZE}px`,
    height: `${SIZE}px`,
    zIndex: String(layers.celebration),
    pointerEvents: 'none',
    mixBlendMode: 'screen',
    color: colour,
  })
  document.body.append(canvas)
  const pen = canvas.getContext('2d')
  if (!pen) {
    canvas.remove()
    return
  }

  const [red, green, blue] = toChannels(getComputedStyle(canvas).color)
  const sparks = Array.from({ length: 14 }, () => {
    const angle = Math.random() * 2 * Math.PI
    const speed = 1.6 + Math.random() * 2.8
    return {
      x: SIZE / 2,
      y: SIZE / 2,
      right: Math.cos(angle) * speed,
      down: Math.sin(angle) * speed,
      life: 1,
      size: 2 + Math.random() * 2.5,
    }
  })
  const draw = () => {
    pen.clearRect(0, 0, SIZE, SIZE)
    for (const spark of sparks) {
      spark.life -= 0.045
      if (spark.life <= 0) continue
      spark.x += spark.right
      spark.y += spark.down
      spark.down += 0.09
      pen.fillStyle = `rgb(${red} ${green} ${blue} / ${spark.life})`
      pen.beginPath()
      pen.arc(spark.x, spark.y, Math.max(0.5, spark.size * spark.life), 0, 2 * Math.PI)
      pen.fill()
    }
    if (sparks.some((spark) => spark.life > 0)) frame = requestAnimationFrame(draw)
    else canvas.remove()
  }
  let frame = requestAnimationFrame(draw)
  // Frames stop while the window is hidden.
  setTimeout(() => {
    cancelAnimationFrame(frame)
    canvas.remove()
  }, 2200)
}

/** Painting one point turns every way of writing a colour into its channels. */
function toChannels(colour: string): readonly [number, number, number] {
  const canvas = document.createElement('canvas')
  canvas.width = 1
  canvas.height = 1
  const pen = canvas.getContext('2d')
  if (!pen) return [124, 58, 237]
  pen.fillStyle = colour
  pen.fillRect(0, 0, 1, 1)
  const [red = 0, green = 0, blue = 0] = pen.getImageData(0, 0, 1, 1).data
  return [red, green, blue]
}
