import '@orvenix/model/no-eval'
import '@fontsource-variable/inter'
import '@fontsource/commit-mono/400.css'
import '../kit/styles/app.css'
import { createRoot } from 'react-dom/client'
import { Specimen } from './specimen.tsx'

createRoot(document.getElementById('root')!).render(<Specimen />)
