import Konva from 'konva'

/**
 * @param {import('@orvenix/model/routing').CinemaShape[]} tracks
 * @param {(frame: number) => number} upTo @param {number} width @param {number} height
 */
export function players(tracks, upTo, width, height) {
  const container = document.body.appendChild(document.createElement('div'))
  const stage = new Konva.Stage({ container, width, height })
  const layer = new Konva.Layer({ listening: false })
  stage.add(layer)
  const lines = tracks.map(
    ({ pts, layer }) =>
      new Konva.Line({
        points: pts.map((value) => value / 10),
        stroke: layer ? '#3b82f6' : '#e5484d',
        strokeWidth: 2,
        perfectDrawEnabled: false,
        listening: false,
      }),
  )
  let shown = Infinity
  return {
    /** @param {number} frame */
    konva: (frame) => {
      const count = upTo(frame)
      if (count < shown) layer.removeChildren()
      layer.add(...lines.slice(count < shown ? 0 : shown, count))
      shown = count
      layer.draw()
      return layer.getNativeCanvasElement()
    },
  }
}
