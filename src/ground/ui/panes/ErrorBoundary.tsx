import TriangleAlert from 'lucide-react/icons/triangle-alert'
import type { ComponentProps } from 'react'
import { Button } from '../controls/index.ts'
import { Boundary } from './Boundary.tsx'
import { EmptyState } from './EmptyState.tsx'

interface ErrorBoundaryProps extends Omit<ComponentProps<typeof Boundary>, 'fallback'> {
  title?: string
}

/** Around one area of the window: when it can't be drawn, it offers another try and the others carry on. */
export function ErrorBoundary({ title = 'This couldn’t be shown', ...boundary }: ErrorBoundaryProps) {
  const fallback = (retry: () => void) => (
    <div className="fault" role="alert">
      <EmptyState
        icon={<TriangleAlert />}
        title={title}
        action={
          <Button type="button" variant="ghost" onClick={retry}>
            Try again
          </Button>
        }
      >
        Something went wrong here. If it keeps happening, restart Palvorin.
      </EmptyState>
    </div>
  )
  return <Boundary fallback={fallback} {...boundary} />
}
