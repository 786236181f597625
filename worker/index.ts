// The model worker begins here.
export {}
