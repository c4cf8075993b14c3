console.log('Not built yet')
