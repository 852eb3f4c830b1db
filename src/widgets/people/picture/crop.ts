// The square that is cut from a picture. All lengths are in the picture's own pixels.

/** Of the stored image, and so the smallest square worth zooming to. */
export const AVATAR_EDGE = 256

export interface Extent {
  width: number
  height: number
}

/**
 * The square as its centre and a zoom, where 1 is the largest square that fits. The centre may be
 * fractional; `cropRectFor` makes whole pixels of it.
 */
export interface CropView {
  zoom: number
  cx: number
  cy: number
}

export interface CropRect {
  sx: number
  sy: number
  size: number
}

/**
 * Also replaces infinities, not just NaN.
 */
const finiteOr = (value: number, fallback: number) => (Number.isFinite(value) ? value : fallback)
const within = (value: number, low: number, high: number) => Math.max(low, Math.min(high, value))

const maxCropSize = ({ width, height }: Extent) => Math.floor(Math.min(width, height))

/**
 * For 2000 × 1000 this is 1000 / 256 = 3.90625. A picture whose shorter side is 256 or less gets
 * 1, which means no zoom at all.
 */
export const maxZoomFor = (source: Extent): number => Math.max(1, maxCropSize(source) / AVATAR_EDGE)

const heldZoom = (source: Extent, zoom: number) => within(finiteOr(zoom, 1), 1, maxZoomFor(source))

/**
 * The zoom is held first, so a wild value can't give a square below the minimum or beyond the
 * picture.
 */
const cropSizeFor = (source: Extent, zoom: number) => Math.round(maxCropSize(source) / heldZoom(source, zoom))

export const initialCropView = ({ width, height }: Extent): CropView => ({ zoom: 1, cx: width / 2, cy: height / 2 })

export function cropRectFor(source: Extent, { zoom, cx, cy }: CropView): CropRect {
  const size = cropSizeFor(source, zoom)
  // Rounding down and then clamping keeps the whole square inside. A size of 256 about the centre
  // 1872 in a width of 2000 starts at 1744, the last place where it fits.
  const corner = (centre: number, extent: number) =>
    within(Math.floor(finiteOr(centre - size / 2, 0)), 0, extent - size)
  return { sx: corner(cx, source.width), sy: corner(cy, source.height), size }
}

/**
 * Zooming out grows the square, so a centre that was fine before may have to move. At zoom 1 in
 * 2000 × 1000 half the square is 500: `cx` is held to 500–1500, and `cy` can only be 500.
 */
function heldInside(source: Extent, { zoom, cx, cy }: CropView): CropView {
  const half = cropSizeFor(source, zoom) / 2
  const centre = (value: number, extent: number) => within(finiteOr(value, extent / 2), half, extent - half)
  return { zoom: heldZoom(source, zoom), cx: centre(cx, source.width), cy: centre(cy, source.height) }
}

/** About the square's centre. */
export const zoomCropView = (source: Extent, view: CropView, zoom: number): CropView =>
  heldInside(source, { ...view, zoom })

/**
 * `dx` and `dy` move the square, not the picture, and a non-finite step counts as none.
 */
export const panCropView = (source: Extent, view: CropView, dx: number, dy: number): CropView =>
  heldInside(source, { ...view, cx: view.cx + finiteOr(dx, 0), cy: view.cy + finiteOr(dy, 0) })
