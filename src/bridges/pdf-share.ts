// Placeholder until the PDF is written; the lead's, replace it whole.
export {}
