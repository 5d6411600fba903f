// The start page only forwards; replacing its history entry keeps the back button useful.
location.replace(`./estimate.html${location.search}`)
