import type { ReactNode } from 'react'

export const noop = () => {}

export const Sheet = ({ children }: { children: ReactNode }) => (
  // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, and some sheets hold nothing else that takes the focus
  <div className="sheet" tabIndex={0}>
    {children}
  </div>
)

export const Specimen = ({ title, children }: { title: string; children: ReactNode }) => (
  <section className="stack">
    <h2>{title}</h2>
    {children}
  </section>
)

export const Flow = ({ children }: { children: ReactNode }) => <div className="flow">{children}</div>
