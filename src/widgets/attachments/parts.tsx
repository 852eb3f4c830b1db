// Small pieces that several views share.
import LoaderCircle from 'lucide-react/icons/loader-circle'
import { classNames, styleVariables } from '../../ground/ui/controls/index.ts'
import styles from './parts.module.css'
import { usePlaceholderUrl } from './placeholder.ts'

/**
 * Hidden from screen readers, so the element around it has to say that something is loading.
 */
export const Spinner = ({ small }: { small?: boolean }) => (
  <LoaderCircle className={classNames('icon spin', small && 's')} aria-hidden />
)

/** Fills its positioned parent with the blurred picture, if there is one. */
export function Placeholder({ blurhash }: { blurhash: string | undefined }) {
  // Without a URL no image is rendered. The empty alt marks the picture as decoration.
  const url = usePlaceholderUrl(blurhash)
  return url && <img className={styles.placeholder} src={url} alt="" draggable={false} />
}

/**
 * Expects pct from 0 to 100, as the same number is announced and sets the bar's style variable: 40
 * gives "40%".
 */
export const DownloadProgress = ({ name, pct, className }: { name: string; pct: number; className?: string }) => (
  <div
    className={classNames('progress', className)}
    role="progressbar"
    aria-label={`Downloading ${name}`}
    aria-valuemin={0}
    aria-valuemax={100}
    aria-valuenow={pct}
  >
    <i style={styleVariables({ '--value': `${pct}%` })} />
  </div>
)
