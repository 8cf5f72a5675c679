import type { PDFDocumentProxy } from 'pdfjs-dist'
import { useEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { cn } from '../../../kit/cn.ts'
import { Spinner } from '../../../kit/marks.tsx'
import { drawPage } from './draw-page.ts'
import { needsPassword, openPdf } from './open-pdf.ts'
import type { PdfView, Size } from './page-size.ts'
import { PdfTools } from './pdf-tools.tsx'
import { PdfUnavailable } from './pdf-unavailable.tsx'

interface Props {
  file: Blob
  /** An address for the same bytes. */
  url: string
  path: string
  onRetry: () => void
  toolbarHost: HTMLElement | null
}

export function PdfDocument({ file, url, path, onRetry, toolbarHost }: Props) {
  const [pdf, setPdf] = useState<PDFDocumentProxy>()
  const [problem, setProblem] = useState<string>()
  const [view, setView] = useState<PdfView>({ page: 1, zoom: null, fit: 'page' })
  const [size, setSize] = useState<Size>()
  const [drawn, setDrawn] = useState<{ view: PdfView; scale: number; text: string }>()
  const [brokenPage, setBrokenPage] = useState<number>()
  const viewportRef = useRef<HTMLDivElement>(null)
  const sheetRef = useRef<HTMLDivElement>(null)

  useEffect(() => {
    let task: ReturnType<typeof openPdf> | undefined
    let isGone = false
    file
      .arrayBuffer()
      .then((bytes) => {
        if (isGone) return undefined
        task = openPdf(bytes)
        return task.document
      })
      .then(
        (opened) => !isGone && setPdf(opened),
        (error) => !isGone && setProblem(needsPassword(error) ? PROTECTED : DAMAGED),
      )
    return () => {
      isGone = true
      task?.close()
    }
  }, [file])

  useEffect(() => {
    const viewport = viewportRef.current
    if (!viewport) return undefined
    const observer = new ResizeObserver(() => {
      const { clientWidth: width, clientHeight: height } = viewport
      setSize((before) => (before?.width === width && before.height === height ? before : { width, height }))
    })
    observer.observe(viewport)
    return () => observer.disconnect()
  }, [])

  useEffect(() => {
    const sheet = sheetRef.current
    if (!pdf || !size?.width || !sheet) return undefined
    const drawing = drawPage({ pdf, ...view, size, sheet, path })
    drawing.done.then(
      ({ scale }) => {
        if (drawing.isCancelled()) return
        setDrawn({ view, scale, text: '' })
        void drawing.text().then((text) => !drawing.isCancelled() && setDrawn({ view, scale, text }))
      },
      () => {
        if (drawing.isCancelled()) return
        setBrokenPage(view.page)
        setDrawn(undefined)
      },
    )
    return () => drawing.cancel()
  }, [pdf, view, size, path])

  const isPageThere = drawn?.view.page === view.page
  const message = problem ?? (brokenPage === view.page ? 'This page could not be rendered.' : undefined)
  const change = (next: Partial<PdfView>) => {
    setView({ ...view, ...next })
    if (next.page !== undefined) viewportRef.current?.scrollTo(0, 0)
  }
  const tools = (
    <PdfTools
      isCompact={toolbarHost !== null}
      count={pdf?.numPages}
      view={view}
      scale={view.zoom ?? drawn?.scale ?? 1}
      onChange={change}
    />
  )
  return (
    <section aria-label="PDF reader" className="flex min-h-0 flex-1 flex-col">
      {toolbarHost ? createPortal(tools, toolbarHost) : tools}
      <div
        ref={viewportRef}
        aria-busy={!message && drawn?.view !== view}
        tabIndex={0}
        className="relative min-h-0 flex-1 overflow-auto [scrollbar-gutter:stable]"
      >
        {message ? (
          <PdfUnavailable message={message} onRetry={onRetry} url={url} path={path} />
        ) : (
          <>
            {!isPageThere && (
              <p role="status" className="zq-late absolute inset-0 flex items-center justify-center gap-2 text-muted">
                <Spinner aria-hidden />
                {pdf ? `Rendering page ${view.page}…` : 'Opening PDF…'}
              </p>
            )}
            <div className={cn('w-fit min-w-full p-4 pb-(--zq-foot-room,80px)', !isPageThere && 'invisible')}>
              <div ref={sheetRef} className="mx-auto w-fit bg-white shadow-md" />
            </div>
            {isPageThere && drawn.text && (
              <p aria-label={`Text from PDF page ${view.page}`} className="sr-only">
                {drawn.text}
              </p>
            )}
          </>
        )}
      </div>
    </section>
  )
}

const PROTECTED = 'This PDF is password protected. Download it to open it with your password.'
const DAMAGED = 'This file could not be read as a PDF. It may be damaged or use an unsupported format.'
